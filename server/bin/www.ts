import { createServer } from 'node:http';
import { loadEnvironmentFile } from '../config/environmentFile.ts';
import { requireSettings, settings } from '../config/settings.ts';
import { DatabaseError, getDatabaseUnavailableMessage, isDatabaseConnectionError } from '../lib/errors.ts';

/** The way to start on a web host and on a desktop. */
try {
  loadEnvironmentFile();
  requireSettings();
} catch (error) {
  stop((error as Error).message);
}

// Only now: the modules behind the application take their settings when they are loaded.
const { app, endOnSignal } = await import('../app.ts').catch(stopWithoutFiles);
const { db } = await import('../lib/database.ts');
const { bootstrapAtStart } = await import('../services/databaseBootstrap.ts');
const { keepForgetting } = await import('../services/oldRequestService.ts');

const { port } = settings;
const server = createServer(app);
endOnSignal();
await bootstrap();
server.on('error', onError);
server.on('listening', onListening);
server.listen(port);
keepForgetting();

async function bootstrap() {
  try {
    await db.start(bootstrapAtStart);
  } catch (error) {
    const reason = isDatabaseConnectionError(error) ? getDatabaseUnavailableMessage() : error;
    console.error('Local database bootstrap failed:', reason);
    // A MySQL server may come later; the next request tries again.
    if (db.dialect === 'sqlite') process.exit(1);
  }
}

function onError(error: NodeJS.ErrnoException) {
  const place = typeof port === 'string' ? `Pipe ${port}` : `Port ${port}`;
  if (error.syscall === 'listen' && error.code === 'EACCES') stop(`${place} requires elevated privileges`);
  if (error.syscall === 'listen' && error.code === 'EADDRINUSE') stop(`${place} is already in use`);
  throw error;
}

function onListening() {
  console.log('Server is running at:', typeof port === 'string' ? port : `http://localhost:${port}`);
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
