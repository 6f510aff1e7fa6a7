import { once } from 'node:events';
import { createServer } from 'node:http';
import { loadEnvironmentFile } from '../config/environmentFile.ts';
import { requireSettings, settings } from '../config/settings.ts';
import {
  DatabaseError,
  getDatabaseUnavailableMessage,
  isDatabaseConnectionError,
  isDiskFull,
} from '../lib/errors.ts';
import { ownUrls } from '../lib/ownUrls.ts';
import { askToWait } from './askToWait.ts';

/** The way to start on a web host and on a desktop. */
try {
  loadEnvironmentFile();
  requireSettings();
} catch (error) {
  stop((error as Error).message);
}

const { port } = settings;
const server = createServer(askToWait).on('error', onError).listen(port);
// Whoever cannot have the port leaves the records alone, for another server may work on them.
await once(server, 'listening');

// Only now: the modules behind the application take their settings when they are loaded, and open the database.
const { app, endOnSignal } = await import('../app.ts').catch(stopWithoutFiles);
const { db } = await import('../lib/database.ts');
const { bootstrapAtStart } = await import('../services/databaseBootstrap.ts');
const { keepForgetting } = await import('../services/oldRequestService.ts');
const { guardLog } = await import('../utils/logger.ts');

guardLog();
endOnSignal();
await bootstrap();
server.off('request', askToWait).on('request', app);
console.log('Server is running at:', typeof port === 'string' ? port : `http://localhost:${port}`);
if (typeof port === 'number') for (const url of ownUrls()) console.log('Other tills find it at:', url);
keepForgetting();

async function bootstrap() {
  try {
    await db.start(bootstrapAtStart);
  } catch (error) {
    console.error('Local database bootstrap failed:', reasonOf(error));
    // A MySQL server may come later; the next request tries again.
    if (db.dialect === 'sqlite') process.exit(1);
  }
}

/** What somebody can mend needs a sentence, and no stack. */
function reasonOf(error: unknown) {
  if (isDatabaseConnectionError(error)) return getDatabaseUnavailableMessage();
  return isDiskFull(error) ? 'The disk is full. Make room and start again.' : error;
}

function onError(error: NodeJS.ErrnoException) {
  const place = typeof port === 'string' ? `Pipe ${port}` : `Port ${port}`;
  if (error.syscall === 'listen' && error.code === 'EACCES') {
    // Windows sets ports aside, 3000 among them, and refuses them to administrators, too.
    stop(`${place} requires elevated privileges or is set aside by the system. Try PORT=8080 in .env`);
  }
  if (error.syscall === 'listen' && error.code === 'EADDRINUSE') stop(`${place} is already in use`);
  throw error;
}

/** Whoever has to mend a file or a folder needs its name, and no stack. */
function stopWithoutFiles(error: NodeJS.ErrnoException): never {
  if (error instanceof DatabaseError || error.syscall) stop(error.message);
  throw error;
}

function stop(message: string): never {
  console.error(message);
  process.exit(1);
}
