/*
 * Turns errors that reach Express into a JSON reply and a log entry. `replyTo` derives status and
 * message from the kind of error. A `HandlerError` is unwrapped first: its cause decides the
 * reply, while its `failure` supplies the log label, the message for a 500 and replacements for
 * statuses.
 */
import type { ErrorRequestHandler } from 'express';
import { settings } from '../config/settings.ts';
import { sendJson } from '../controllers/sendJson.ts';
import {
  BUSY_MESSAGE,
  ForeignOriginError,
  getDatabaseUnavailableMessage,
  HandlerError,
  HttpError,
  IntegrationError,
  isBusy,
  isDatabaseConnectionError,
  isDiskFull,
  ModelValidationError,
  UniqueViolationError,
} from '../lib/errors.ts';

interface Reply {
  status: number;
  message: string;
  /**
   * Further members, such as `errors` or `field`, are sent in the JSON body beside `message`.
   */
  [member: string]: unknown;
}

/** Converts all errors to responses and logs them. */
export const errorHandler: ErrorRequestHandler = (error, _request, response, next) => {
  const isHandled = error instanceof HandlerError;
  const { status, ...body } = isHandled ? replyToHandlerError(error) : replyTo(error);
  const label = isHandled ? error.failure.log : 'Global error handler:';
  // Errors of the client are logged as warnings, also a forbidden origin, which is answered with status 500.
  const print = status < 500 || error instanceof ForeignOriginError ? console.warn : console.error;
  print(label, withoutSecrets(isHandled ? error.cause : error));
  // The status can no longer change once headers are out, so Express's default handler gets the
  // error and closes the connection.
  if (response.headersSent) return next(error);
  return sendJson(response.status(status), { success: false, ...body });
};

function replyToHandlerError({ cause, failure }: HandlerError): Reply {
  if (cause instanceof HttpError) {
    // The first matching text wins: with `{ 'Not found': 404 }`, a 400 whose message is "Not
    // found: 7" is answered with 404. Without a match, the error keeps its own status.
    const [, status = cause.status] =
      Object.entries(failure.statuses ?? {}).find(matchesMessage(cause)) ?? [];
    return { ...replyTo(cause), status };
  }
  const reply = replyTo(cause);
  // Only a 500 takes the handler's message; a 503 or 409 keeps the more precise one.
  return reply.status === 500 ? { ...reply, message: failure.message } : reply;
}

/** Compares the beginning of messages, because many end with a name or key. */
const matchesMessage =
  ({ message }: HttpError) =>
  ([text]: [string, number]) =>
    message.startsWith(text);

function replyTo(error: unknown): Reply {
  if (isDatabaseConnectionError(error)) return { status: 503, message: getDatabaseUnavailableMessage() };
  if (isBusy(error)) return { status: 503, message: BUSY_MESSAGE };
  if (isDiskFull(error)) return { status: 507, message: 'The disk of the server is full' };
  if (error instanceof IntegrationError) {
    return { status: error.status, message: error.message, details: error.details };
  }
  if (error instanceof HttpError) return { status: error.status, message: error.message, data: error.data };
  if (error instanceof ModelValidationError) {
    // Copies just these two members, so that values attached by the model do not reach the client.
    const errors = error.errors.map(({ field, message }) => ({ field, message }));
    return { status: 400, message: 'Database validation error', errors };
  }
  if (error instanceof UniqueViolationError) {
    return { status: 409, message: 'Duplicate entry', field: error.fields[0]?.field };
  }
  // Decoding a malformed escape such as `%zz` in a path throws this.
  if (error instanceof URIError) return { status: 400, message: 'The address cannot be read' };
  const { name, errors, message, stack } = error as Error & { errors?: unknown };
  if (name === 'ValidationError') return { status: 400, message: 'Validation error', errors };
  const details = settings.exposesErrorDetails ? { error: message, stack } : {};
  return { status: 500, message: 'Internal server error', ...details };
}

const EXPECTED_ERRORS = [ForeignOriginError, HttpError, ModelValidationError, UniqueViolationError, URIError];

/** Formats an error for the log without request data: parsers add the body to their errors, and models the values. */
function withoutSecrets(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  if (EXPECTED_ERRORS.some(kind => error instanceof kind)) return error.message;
  if ('body' in error) return `${error.name} in the body of a request`;
  // Causes pass through the same filter, so that a parser's error hides its body even when it is
  // wrapped in another.
  return error.cause ? `${error.stack}\nCaused by: ${withoutSecrets(error.cause)}` : error.stack;
}
