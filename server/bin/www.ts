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
import { answerWhileStarting } from './answerWhileStarting.ts';

// Entry point for web hosts and desktops.
try {
  loadEnvironmentFile();
  requireSettings();
} catch (error) {
  stop((error as Error).message);
}

const { port } = settings;
const server = createServer(answerWhileStarting).on('error', onError).listen(port);
// Opens the port before the database: if it is in use, another server may be using the same database.
await once(server, 'listening');

// Imported late, because these modules read the settings and open the database when they are loaded.
const { app, endOnSignal } = await import('../app.ts').catch(stopOnFileError);
const { db } = await import('../lib/database.ts');
const { bootstrapAtStart } = await import('../services/databaseBootstrap.ts');
const { runRequestCleanup } = await import('../services/requestCleanupService.ts');
const { replaceConsole } = await import('../utils/logger.ts');

replaceConsole();
endOnSignal();
await bootstrap();
server.off('request', answerWhileStarting).on('request', app);
console.log('Server is running at:', typeof port === 'string' ? port : `http://localhost:${port}`);
if (typeof port === 'number') for (const url of ownUrls()) console.log('Other tills find it at:', url);
runRequestCleanup();
// Starts the processes that read lists, so that the first list does not wait for them. That list reports failures.
db.queueReads(() => db.selectArrays('SELECT 1')).catch(() => {});

async function bootstrap() {
  try {
    await db.start(bootstrapAtStart);
  } catch (error) {
    console.error('Local database bootstrap failed:', reasonOf(error));
    // The MySQL server may start later; the next request tries again.
    if (db.dialect === 'sqlite') process.exit(1);
  }
}

/** Errors that an administrator can resolve are logged as a message without a stack. */
function reasonOf(error: unknown) {
  if (isDatabaseConnectionError(error)) return getDatabaseUnavailableMessage();
  return isDiskFull(error) ? 'The disk is full. Make room and start again.' : error;
}

function onError(error: NodeJS.ErrnoException) {
  const place = typeof port === 'string' ? `Pipe ${port}` : `Port ${port}`;
  if (error.syscall === 'listen' && error.code === 'EACCES') {
    // Windows may reserve port ranges, including port 3000, even for administrators.
    stop(`${place} requires elevated privileges or is set aside by the system. Try PORT=8080 in .env`);
  }
  if (error.syscall === 'listen' && error.code === 'EADDRINUSE') stop(`${place} is already in use`);
  throw error;
}

/** Stops with a message but no stack if a file or folder is not accessible. */
function stopOnFileError(error: NodeJS.ErrnoException): never {
  if (error instanceof DatabaseError || error.syscall) stop(error.message);
  throw error;
}

function stop(message: string): never {
  console.error(message);
  process.exit(1);
}
