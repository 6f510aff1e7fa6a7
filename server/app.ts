import compression from 'compression';
import express from 'express';
import { settings } from './config/settings.ts';
import { NetworkController } from './controllers/networkController.ts';
import { db } from './lib/database.ts';
import { accessLog } from './middleware/accessLog.ts';
import { crossOrigin } from './middleware/crossOrigin.ts';
import { errorHandler } from './middleware/errorHandler.ts';
import { nameCaller } from './middleware/nameCaller.ts';
import { readBody } from './middleware/readBody.ts';
import { closeStalledConnections } from './middleware/requestLimits.ts';
import { preventCaching, securityHeaders } from './middleware/securityHeaders.ts';
import { trimRequestData } from './middleware/trimRequestData.ts';
import { warnOfUnknownProxy } from './middleware/warnOfUnknownProxy.ts';
import { bootstrapObservers } from './observers/bootstrapObservers.ts';
import { routes } from './routes/index.ts';
import { withLogContext } from './utils/logger.ts';
import { getUploadsDir } from './utils/pathUtils.ts';

const CLIENT = 'public/client';

bootstrapObservers();

/** Express application. The middleware runs in this order for every request. */
export const app = express();

// Forwarded addresses and schemes are accepted only from these proxies, because any client can send the headers.
const { trustedProxies } = settings;
app.set('trust proxy', trustedProxies.length > 0 ? trustedProxies : ['loopback', 'linklocal', 'uniquelocal']);
app.set('query parser', 'extended');

app.use(withLogContext);
app.use(warnOfUnknownProxy);
app.use(closeStalledConnections);
app.use(securityHeaders);
app.use('/api', preventCaching);
app.use(crossOrigin);
app.use(compression());
app.use(nameCaller);
app.use(readBody);
app.use(trimRequestData);

app.use('/uploads', express.static(getUploadsDir(), { dotfiles: 'allow', setHeaders: forbidScripts }));
// File names contain a content hash, so browsers can cache the files without revalidation.
app.use('/assets', express.static(`${CLIENT}/assets`, { immutable: true, maxAge: '1y' }));
app.use(/^(?!\/api\/)/, express.static(CLIENT));
app.use(accessLog);

app.get('/health', NetworkController.getHealth);
app.get('/api/network/workspace', NetworkController.getWorkspace);
app.use(routes);

// All other URLs are routes of the client.
app.get(/^(?!\/api\/)/, (_request, response) => response.sendFile('index.html', { root: CLIENT }));
app.use((request, response) => {
  response.status(404).json({ success: false, message: 'Route not found', path: request.originalUrl });
});
app.use(errorHandler);

/** SVG images can contain scripts, which would run with the session of the user who opens them. */
function forbidScripts(response: express.Response) {
  response.set('Content-Security-Policy', 'sandbox');
}

/** Graceful shutdown on SIGTERM and SIGINT: waits for pending writes to SQLite. */
export function endOnSignal() {
  let isEnding = false;
  const end = (signal: string) => {
    // The signal may arrive twice, from the terminal and from npm.
    if (isEnding) return;
    isEnding = true;
    console.log(`${signal} received. Shutting down gracefully...`);
    // MySQL rolls back open transactions by itself, and waiting could block if its server hangs.
    const closed = db.dialect === 'sqlite' ? db.close() : Promise.resolve();
    closed.catch(console.error).finally(() => process.exit(0));
  };
  process.on('SIGTERM', end);
  process.on('SIGINT', end);
}
