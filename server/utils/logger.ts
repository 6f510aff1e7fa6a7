import { AsyncLocalStorage } from 'node:async_hooks';
import { isIP } from 'node:net';
import { format } from 'node:util';
import type { Request, RequestHandler } from 'express';
import { settings } from '../config/settings.ts';
import type { RequestUser } from '../services/access/requestUser.ts';

const LEVELS = { ERROR: 0, WARN: 1, INFO: 2, DEBUG: 3 };

type Level = keyof typeof LEVELS;
type Metadata = Record<string, unknown>;

/** Logger that prints entries as JSON, up to a maximum level. */
export class Logger {
  readonly #maxLevel: number;

  constructor(level: string) {
    const name = level.toUpperCase();
    this.#maxLevel = Object.hasOwn(LEVELS, name) ? LEVELS[name as Level] : LEVELS.INFO;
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
    return LEVELS[level] <= this.#maxLevel;
  }

  #print(level: Level, write: (text: string) => void, message: string, metadata?: Metadata) {
    if (this.prints(level)) write(this.formatMessage(level, message, metadata));
  }
}

export const logger = new Logger(settings.logLevel);

/** All except line breaks and tabs. Some control characters move the cursor of a terminal and overwrite other lines. */
const CONTROL_CHARACTERS = /[^\P{Cc}\n\t]/gu;

/** Formats log arguments. Escapes control characters and indents further lines, to prevent log injection. */
export const formatLogText = (...parts: unknown[]): string =>
  format(...parts)
    .replace(CONTROL_CHARACTERS, character => `\\x${character.charCodeAt(0).toString(16).padStart(2, '0')}`)
    .replace(/\n(?=[^\s}\]])/g, '\n  ');

/**
 * Log information about a request. Must not refer to the request itself: a database connection keeps the async context
 * in which it was opened, and would keep the request body in memory.
 */
interface LogContext {
  request: string;
  person: string;
  address: string;
}

const contexts = new AsyncLocalStorage<LogContext>();

/** Adds the request to all warnings and errors that are logged while it is handled. */
export const withLogContext: RequestHandler = (request, _response, next) => {
  const { method, originalUrl } = request;
  // Without the query, which may contain personal names. The access log has the whole URL.
  const line = `${method} ${originalUrl.split('?')[0]}`;
  contexts.run({ request: line, person: 'an anonymous user', address: ipAddressOf(request) }, next);
};

/** Adds the user to the log context of the current request. */
export function addUserToLogContext({ user_id, company_id }: Pick<RequestUser, 'user_id' | 'company_id'>) {
  const context = contexts.getStore();
  if (context) context.person = `user ${user_id} of company ${company_id}`;
}

/** The client address. Uses the socket if the forwarded address is invalid, because a client can send any text. */
export const ipAddressOf = ({ ip = '', socket }: Request) => (isIP(ip) ? ip : (socket.remoteAddress ?? '-'));

function logPrefix(): string {
  const time = new Date().toISOString();
  const context = contexts.getStore();
  return context ? `${time} ${context.request} by ${context.person} at ${context.address}:` : time;
}

/** Replaces the console methods, so that all output is escaped, has a time and context, and respects the log level. */
export function replaceConsole() {
  const { log, warn, error } = console;
  const atLevel = (level: Level, print: (...parts: unknown[]) => void) =>
    logger.prints(level) ? print : () => {};
  console.log = atLevel('INFO', (...parts) => log('%s', formatLogText(...parts)));
  console.warn = atLevel('WARN', (...parts) => warn('%s', formatLogText('%s', logPrefix(), ...parts)));
  console.error = atLevel('ERROR', (...parts) => error('%s', formatLogText('%s', logPrefix(), ...parts)));
  // Output may fail because of a full disk or a closed terminal. That must not stop the server.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}
