import { AsyncLocalStorage } from 'node:async_hooks';
import { isIP } from 'node:net';
import { format } from 'node:util';
import type { Request, RequestHandler } from 'express';
import { settings } from '../config/settings.ts';
import type { RequestUser } from '../services/access/requestUser.ts';

const LEVELS = { ERROR: 0, WARN: 1, INFO: 2, DEBUG: 3 };

type Level = keyof typeof LEVELS;
type Metadata = Record<string, unknown>;

/** Prints entries as JSON, up to the level that it was made with. */
export class Logger {
  readonly #most: number;

  constructor(level: string) {
    const name = level.toUpperCase();
    this.#most = Object.hasOwn(LEVELS, name) ? LEVELS[name as Level] : LEVELS.INFO;
  }

  error(message: string, metadata?: Metadata) {
    this.#print('ERROR', console.error, message, metadata);
  }

  warn(message: string, metadata?: Metadata) {
    this.#print('WARN', console.error, message, metadata);
  }

  info(message: string, metadata?: Metadata) {
    this.#print('INFO', console.log, message, metadata);
  }

  debug(message: string, metadata?: Metadata) {
    this.#print('DEBUG', console.log, message, metadata);
  }

  formatMessage(level: Level, message: string, metadata: Metadata = {}): string {
    return JSON.stringify({ timestamp: new Date().toISOString(), level, message, ...metadata }, null, 2);
  }

  prints(level: Level): boolean {
    return LEVELS[level] <= this.#most;
  }

  #print(level: Level, write: (text: string) => void, message: string, metadata?: Metadata) {
    if (this.prints(level)) write(this.formatMessage(level, message, metadata));
  }
}

export const logger = new Logger(settings.logLevel);

/** But for the line break and the tab. Some move the cursor of a terminal, and write over other lines. */
const CONTROL_CHARACTERS = /[^\P{Cc}\n\t]/gu;

/** What the console prints of these. No text from outside begins a line as the server does. */
export const printed = (...parts: unknown[]): string =>
  format(...parts)
    .replace(CONTROL_CHARACTERS, sign => `\\x${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)
    .replace(/\n(?=[^\s}\]])/g, '\n  ');

/**
 * What the log tells of a request. A database connection keeps the context in which it was opened, so this must not hold
 * the request with its body.
 */
interface LogContext {
  request: string;
  person: string;
  address: string;
}

const contexts = new AsyncLocalStorage<LogContext>();

/** Errors that are printed on the way of a request tell which one it was. */
export const nameInLog: RequestHandler = (request, _response, next) => {
  const { method, originalUrl } = request;
  // What a page asks for may hold names, and the line of its answer has all of it.
  const line = `${method} ${originalUrl.split('?')[0]}`;
  contexts.run({ request: line, person: 'somebody', address: addressOf(request) }, next);
};

/** From now on they tell whose request it was, too. */
export function nameUserInLog({ user_id, company_id }: Pick<RequestUser, 'user_id' | 'company_id'>) {
  const context = contexts.getStore();
  if (context) context.person = `user ${user_id} of company ${company_id}`;
}

/** What a caller forwards can be any text. */
export const addressOf = ({ ip = '', socket }: Request) => (isIP(ip) ? ip : (socket.remoteAddress ?? '-'));

function occasion(): string {
  const time = new Date().toISOString();
  const context = contexts.getStore();
  return context ? `${time} ${context.request} by ${context.person} at ${context.address}:` : time;
}

/** From now on this process prints everything in that way, up to the level of the settings. */
export function guardLog() {
  const { log, warn, error } = console;
  const guard = (level: Level, print: (...parts: unknown[]) => void) =>
    logger.prints(level) ? print : () => {};
  console.log = guard('INFO', (...parts) => log('%s', printed(...parts)));
  console.warn = guard('WARN', (...parts) => warn('%s', printed('%s', occasion(), ...parts)));
  console.error = guard('ERROR', (...parts) => error('%s', printed('%s', occasion(), ...parts)));
  // What is printed may go to a file on a full disk, or to a terminal that was closed. The shop works on.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}
