/** Error whose message and status are sent to the client. */
export class HttpError extends Error {
  readonly status: number;
  /** Sent as `data` of the response. */
  readonly data?: unknown;

  constructor(status: number, message: string, data?: unknown) {
    super(message);
    this.status = status;
    this.data = data;
  }
}

/** A list exceeds the size limit. It is refused, because a truncated list would look complete. */
export class TooLongError extends HttpError {
  constructor() {
    super(400, 'This list is too long. Ask for a part of it');
  }
}

/** A query exceeds its time limit. */
export class TooSlowError extends HttpError {
  constructor() {
    super(400, 'This takes too long to read. Ask for a part of it');
  }
}

/** Error with `details` for the client, such as the response of an external service. Never keys or tokens. */
export class IntegrationError extends HttpError {
  readonly details: unknown;

  constructor(status: number, message: string, details: unknown = null) {
    super(status, message);
    this.details = details;
  }
}

/** CORS: the request comes from a page of an origin that is not allowed. */
export class ForeignOriginError extends Error {}

/** Log label and response for errors of a handler. */
export interface FailureResponse {
  /** Label of the log entry. */
  log: string;
  /** Response for unexpected errors, with status 500. Their own message may contain internals. */
  message: string;
  /** Status codes by error message, for errors that have another status on this route. */
  statuses?: Readonly<Record<string, number>>;
}

/** Wraps an error of a handler with its `FailureResponse`, for the error handler. */
export class HandlerError extends Error {
  readonly failure: FailureResponse;

  constructor(cause: unknown, failure: FailureResponse) {
    super(failure.message, { cause });
    this.failure = failure;
  }
}

export interface BrokenRule {
  field: string;
  message: string;
  value: unknown;
}

/** Values violate validation rules of the model; nothing was written. */
export class ModelValidationError extends Error {
  override readonly name = 'ModelValidationError';
  readonly errors: BrokenRule[];

  constructor(errors: BrokenRule[]) {
    super(errors.map(error => error.message).join(', '));
    this.errors = errors;
  }
}

/** A row with the same unique key exists; nothing was written. */
export class UniqueViolationError extends Error {
  override readonly name = 'UniqueViolationError';
  readonly fields: { field: string; value: unknown }[];

  constructor(fields: { field: string; value: unknown }[], cause?: unknown) {
    super(`${fields.map(({ field }) => field).join(', ') || 'A unique key'} must be unique`, { cause });
    this.fields = fields;
  }
}

/** Any other database error, with the code of the driver. */
export class DatabaseError extends Error {
  override readonly name = 'DatabaseError';
  readonly code: string | undefined;

  constructor(message: string, code?: string, cause?: unknown) {
    super(message, { cause });
    this.code = code;
  }
}

/** A queue is full or its wait timed out. Nothing was done, so the request can be repeated. */
export class BusyError extends Error {
  constructor() {
    super('Too many wait for the same thing');
  }
}

/** Message for temporary overload. */
export const BUSY_MESSAGE = 'The server is busy. Please try again in a moment';

/** Deadlocks and lock timeouts, after which the transaction is rolled back. */
const CONFLICT_CODES = ['ER_LOCK_DEADLOCK', 'ER_CHECKREAD', 'ER_LOCK_WAIT_TIMEOUT'];

/** True if the transaction can be retried. */
export function isTransactionConflict(error: unknown): boolean {
  return error instanceof DatabaseError && CONFLICT_CODES.includes(error.code ?? '');
}

const UNREACHABLE_CODES = [
  'ECONNREFUSED',
  'ENOTFOUND',
  'EHOSTUNREACH',
  'ETIMEDOUT',
  'PROTOCOL_CONNECTION_LOST',
  // Reported by a cluster node that has lost the connection to the other nodes.
  'ER_UNKNOWN_COM_ERROR',
];

/** True if the database cannot be reached. */
export const isDatabaseConnectionError = (error: unknown) => hasCode(error, UNREACHABLE_CODES);

/** The database is locked for too long, or all its connections are in use. */
const BUSY_CODES = [
  'SQLITE_BUSY',
  'ER_CON_COUNT_ERROR',
  'ER_TOO_MANY_USER_CONNECTIONS',
  'ER_USER_LIMIT_REACHED',
  ...CONFLICT_CODES,
];

/** True for temporary overload, after which the same request can succeed. */
export const isBusy = (error: unknown) => error instanceof BusyError || hasCode(error, BUSY_CODES);

/** True if the disk is full. */
export const isDiskFull = (error: unknown) => hasCode(error, ['SQLITE_FULL', 'ENOSPC']);

/** Compares the code of the error and of its cause, which is the original error of the driver. */
function hasCode(error: unknown, codes: string[]): boolean {
  if (!(error instanceof Error)) return false;
  const own = [error, error.cause].map(failure => (failure as { code?: string } | undefined)?.code);
  return own.some(code => code !== undefined && codes.includes(code));
}

export function getDatabaseUnavailableMessage(): string {
  return 'Database connection failed. Verify that MySQL is running and DB_HOST/DB_PORT are correct.';
}
