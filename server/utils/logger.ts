import { format } from 'node:util';
import { settings } from '../config/settings.ts';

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

  #print(level: Level, write: (text: string) => void, message: string, metadata?: Metadata) {
    if (LEVELS[level] <= this.#most) write(this.formatMessage(level, message, metadata));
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

/** From now on this process prints everything in that way. */
export function guardLog() {
  for (const way of ['log', 'error'] as const) {
    const print = console[way].bind(console);
    console[way] = (...parts) => print('%s', printed(...parts));
  }
}
