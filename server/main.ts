/*
 * Prepares folder, error handlers and environment defaults in that order, then runs `start`, which
 * loads the application, brings the database up to date and opens the port. The larger modules are
 * imported inside `start`, so they load only after the environment file and the settings check,
 * and a failure while loading them still reaches the startup log. Each stage writes to that log
 * before it begins, so its last line shows where a start got stuck.
 */
import { appendFileSync, mkdirSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import { completeEnvironmentFile, loadEnvironmentFile } from './config/environmentFile.ts';
import { requireSettings, settings } from './config/settings.ts';
import { isDiskFull } from './lib/errors.ts';

// Entry point for phones: runs inside the phone app, and also serves other devices in the local network.
const runtimeRoot = import.meta.dirname;
const dataDirectory = join(runtimeRoot, 'data');
process.chdir(runtimeRoot);
// Must come before the first `log`, because appending creates a missing file but not a missing
// folder.
mkdirSync(dataDirectory, { recursive: true });

// With a listener here, Node logs an uncaught error and keeps running instead of ending the
// process.
process.on('uncaughtException', error => log('uncaughtException', error));
process.on('unhandledRejection', error => log('unhandledRejection', error));

log(`boot runtimeRoot=${runtimeRoot}`);
fillDefaults();
try {
  await start();
} catch (error) {
  log('startup failed', error);
  console.error('Failed to start Lumidora mobile server', error);
  // Keeps the process alive, because the app would report its end as a crash.
  setInterval(() => {}, 60_000);
}

async function start() {
  completeEnvironmentFile();
  loadEnvironmentFile();
  requireSettings();

  log('loading the application');
  const { app, endOnSignal } = await import('./app.ts');
  const { replaceConsole } = await import('./utils/logger.ts');
  replaceConsole();
  endOnSignal();

  log('loading the database');
  const { db } = await import('./lib/database.ts');
  const { bootstrapDatabase, ensureTables } = await import('./services/databaseBootstrap.ts');
  const { removeLegacyMobileSeed } = await import('./migrations/removeLegacyMobileSeed.ts');
  const { runRequestCleanup } = await import('./services/requestCleanupService.ts');
  const prepare = async () => {
    log('ensuring mobile database');
    await ensureTables();
    log('removing legacy mobile seed');
    await removeLegacyMobileSeed(log);
    log('ensuring local database bootstrap');
    await bootstrapDatabase();
  };
  await db.start(prepare).catch(error => {
    // On a full disk the server starts nevertheless: each request tries again, and reports the full disk.
    if (!isDiskFull(error)) throw error;
    log('the database cannot be brought up to date', error);
  });

  const port = Number(settings.port);
  const host = settings.phoneHost;
  // Listening fails by an event, after `start` may have returned: a port in use is therefore
  // logged as an uncaught exception, not as a failed startup.
  createServer(app).listen(port, host, () => {
    log(`server listening host=${host} port=${port}`);
    console.log(`Lumidora mobile server is running at http://${host}:${port}`);
  });
  runRequestCleanup();
}

/** Sets defaults for missing environment variables. The data folder is always beside this file. */
function fillDefaults() {
  const defaults = {
    RUN_MODE: 'production',
    PORT: '3005',
    CLIENT_URL: 'https://localhost',
    CORS_ORIGINS: 'https://localhost,lumidora://localhost,vantiro://localhost',
    DB_DIALECT: 'sqlite',
    DB_STORAGE: join(dataDirectory, 'lumidora.sqlite'),
    LUMIDORA_MOBILE_DISABLE_AI: '1',
    LUMIDORA_MOBILE_HOST: '0.0.0.0',
  };
  // An empty variable counts as missing: `PORT=''` becomes 3005, while `PORT='8080'` stays.
  for (const [name, value] of Object.entries(defaults)) process.env[name] ||= value;
  process.env.LUMIDORA_MOBILE_DATA_DIR = dataDirectory;
}

function log(message: string, error?: unknown) {
  const details = error instanceof Error ? (error.stack ?? error.message) : error;
  const text = details === undefined ? message : `${message} ${details}`;
  // Must not throw, because an error inside the uncaughtException handler would end the process.
  try {
    appendFileSync(join(dataDirectory, 'mobile-startup.log'), `${new Date().toISOString()} ${text}\n`);
  } catch (failure) {
    console.error(text, failure);
  }
}
