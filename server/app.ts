import compression from 'compression';
import express from 'express';
import { settings } from './config/settings.ts';
import { NetworkController } from './controllers/networkController.ts';
import { db } from './lib/database.ts';
import { accessLog } from './middleware/accessLog.ts';
import { endStandstill } from './middleware/arrivals.ts';
import { crossOrigin } from './middleware/crossOrigin.ts';
import { errorHandler } from './middleware/errorHandler.ts';
import { noticeProxy } from './middleware/noticeProxy.ts';
import { protectiveHeaders } from './middleware/protectiveHeaders.ts';
import { readBody } from './middleware/readBody.ts';
import { trimRequestData } from './middleware/trimRequestData.ts';
import { bootstrapObservers } from './observers/bootstrapObservers.ts';
import { routes } from './routes/index.ts';
import { nameInLog } from './utils/logger.ts';
import { getUploadsDir } from './utils/pathUtils.ts';

const CLIENT = 'public/client';

bootstrapObservers();

/** The steps that every request passes in this order, until one of them answers. */
export const app = express();

// From anybody else a forwarded address or scheme is only a claim.
const { trustedProxies } = settings;
app.set('trust proxy', trustedProxies.length > 0 ? trustedProxies : ['loopback', 'linklocal', 'uniquelocal']);
app.set('query parser', 'extended');

app.use(nameInLog);
app.use(noticeProxy);
app.use(endStandstill);
app.use(protectiveHeaders);
app.use(crossOrigin);
app.use(compression());
app.use(readBody);
app.use(trimRequestData);

app.use('/uploads', express.static(getUploadsDir(), { dotfiles: 'allow', setHeaders: forbidScripts }));
// Whatever changes in one of these files changes its name as well: nobody has to ask for it twice.
app.use('/assets', express.static(`${CLIENT}/assets`, { immutable: true, maxAge: '1y' }));
app.use(express.static(CLIENT));
app.use(accessLog);

app.get('/health', NetworkController.getHealth);
app.get('/api/network/workspace', NetworkController.getWorkspace);
app.use(routes);

// Any other address is a screen of the client.
app.get(/^(?!\/api\/)/, (_request, response) => response.sendFile('index.html', { root: CLIENT }));
app.use((request, response) => {
  response.status(404).json({ success: false, message: 'Route not found', path: request.originalUrl });
});
app.use(errorHandler);

/** A picture can hold a script, which would run in the name of whoever opens it. */
function forbidScripts(response: express.Response) {
  response.set('Content-Security-Policy', 'sandbox');
}

/** Lets SIGTERM and SIGINT end the process, after a write that is under way. */
export function endOnSignal() {
  let isEnding = false;
  const end = (signal: string) => {
    // A terminal and npm may both pass it on.
    if (isEnding) return;
    isEnding = true;
    console.log(`${signal} received. Shutting down gracefully...`);
    // A MySQL server takes back by itself what was not committed, and it may be the one that hangs.
    const closed = db.dialect === 'sqlite' ? db.close() : Promise.resolve();
    closed.catch(console.error).finally(() => process.exit(0));
  };
  process.on('SIGTERM', end);
  process.on('SIGINT', end);
}
