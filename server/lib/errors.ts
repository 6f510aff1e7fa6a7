/** A refusal that the caller may read: its message and the status of the answer. */
export class HttpError extends Error {
  readonly status: number;
  /** What the answer carries as `data` beside the message. */
  readonly data?: unknown;

  constructor(status: number, message: string, data?: unknown) {
    super(message);
    this.status = status;
    this.data = data;
  }
}

/** A list is more than the server can give at once. Half of it would look whole. */
export class TooLongError extends HttpError {
  constructor() {
    super(400, 'This list is too long. Ask for a part of it');
  }
}

/** To read something takes longer than others can wait for. */
export class TooSlowError extends HttpError {
  constructor() {
    super(400, 'This takes too long to read. Ask for a part of it');
  }
}

/** A refusal that tells more under `details`, such as what an outside service said. Never a key or a token. */
export class IntegrationError extends HttpError {
  readonly details: unknown;

  constructor(status: number, message: string, details: unknown = null) {
    super(status, message);
    this.details = details;
  }
}

/** A page of a foreign origin calls this server. */
export class ForeignOriginError extends Error {}

/** What happens when the work of a handler fails. */
export interface Failing {
  /** Begins the line on the error stream. */
  log: string;
  /** Answers, with status 500, a failure that is not the caller's business. */
  message: string;
  /** Refusals that have another status on this route than where they are made. */
  statuses?: Readonly<Record<string, number>>;
}

/** A failure inside a handler, on its way to the one place that turns errors into answers. */
export class HandlerError extends Error {
  readonly failing: Failing;

  constructor(cause: unknown, failing: Failing) {
    super(failing.message, { cause });
    this.failing = failing;
  }
}

export interface BrokenRule {
  field: string;
  message: string;
  value: unknown;
}

/** A row broke rules of its model; nothing was written. */
export class ModelValidationError extends Error {
  override readonly name = 'ModelValidationError';
  readonly errors: BrokenRule[];

  constructor(errors: BrokenRule[]) {
    super(errors.map(error => error.message).join(', '));
    this.errors = errors;
  }
}

/** A row clashed with another one in the columns of a unique key; nothing was written. */
export class UniqueViolationError extends Error {
  override readonly name = 'UniqueViolationError';
  readonly fields: { field: string; value: unknown }[];

  constructor(fields: { field: string; value: unknown }[], cause?: unknown) {
    super(`${fields.map(({ field }) => field).join(', ') || 'A unique key'} must be unique`, { cause });
    this.fields = fields;
  }
}

/** Any other failure of a statement, with the code that its driver gave it. */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';
  readonly code: string | undefined;

  constructor(message: string, code?: string, cause?: unknown) {
    super(message, { cause });
    this.code = code;
  }
}

/** Too many wait for the same thing. Nothing was done, and in a moment it may be free. */
export class BusyError extends Error {
  constructor() {
    super('Too many wait for the same thing');
  }
}

/** What somebody reads who can simply try again. */
export const BUSY = 'The server is busy. Please try again in a moment';

/** Two changes met, and this one was given up with all of its transaction. */
const CONFLICT_CODES = ['ER_LOCK_DEADLOCK', 'ER_CHECKREAD', 'ER_LOCK_WAIT_TIMEOUT'];

/** Whether the same work can simply be done again. */
export function isConflict(error: unknown): boolean {
  return error instanceof DatabaseError && CONFLICT_CODES.includes(error.code ?? '');
}

const UNREACHABLE_CODES = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EHOSTUNREACH',
  'ETIMEDOUT',
  'PROTOCOL_CONNECTION_LOST',
  // So says a node that has lost the rest of its cluster.
  'ER_UNKNOWN_COM_ERROR',
];

/** Whether the error means that the database cannot be reached. */
export const isDatabaseConnectionError = (error: unknown) => hasCode(error, UNREACHABLE_CODES);

/** Others kept the database busy for too long, or every connection to it. */
const BUSY_CODES = [
  'SQLITE_BUSY',
  'ER_CON_COUNT_ERROR',
  'ER_TOO_MANY_USER_CONNECTIONS',
  'ER_USER_LIMIT_REACHED',
  ...CONFLICT_CODES,
];

/** Whether the same request can succeed in a moment. */
export const isBusy = (error: unknown) => error instanceof BusyError || hasCode(error, BUSY_CODES);

/** Whether nothing can be stored until somebody makes room. */
export const isDiskFull = (error: unknown) => hasCode(error, ['SQLITE_FULL', 'ENOSPC']);

/** Whether the error, or the driver's error behind it, has one of the codes. */
function hasCode(error: unknown, codes: string[]): boolean {
  if (!(error instanceof Error)) return false;
  const own = [error, error.cause].map(failure => (failure as { code?: string } | undefined)?.code);
  return own.some(code => code !== undefined && codes.includes(code));
}

export function getDatabaseUnavailableMessage(): string {
  return 'Database connection failed. Verify that MySQL is running and DB_HOST/DB_PORT are correct.';
}
