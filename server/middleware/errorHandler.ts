import type { ErrorRequestHandler } from 'express';
import { settings } from '../config/settings.ts';
import { sendJson } from '../controllers/sendJson.ts';
import {
  BUSY,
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
  [member: string]: unknown;
}

/** The one place that turns errors into answers. */
export const errorHandler: ErrorRequestHandler = (error, _request, response, next) => {
  const isHandled = error instanceof HandlerError;
  const { status, ...body } = isHandled ? replyOfHandler(error) : replyTo(error);
  const label = isHandled ? error.failing.log : 'Global error handler:';
  // A refusal is the caller's error. That of a foreign origin is answered like a failure.
  const print = status < 500 || error instanceof ForeignOriginError ? console.warn : console.error;
  print(label, withoutSecrets(isHandled ? error.cause : error));
  if (response.headersSent) return next(error);
  return sendJson(response.status(status), { success: false, ...body });
};

function replyOfHandler({ cause, failing }: HandlerError): Reply {
  if (cause instanceof HttpError) {
    const [, status = cause.status] = Object.entries(failing.statuses ?? {}).find(isAbout(cause)) ?? [];
    return { ...replyTo(cause), status };
  }
  const reply = replyTo(cause);
  return reply.status === 500 ? { ...reply, message: failing.message } : reply;
}

/** Many refusals end with the name or key that they are about. */
const isAbout =
  ({ message }: HttpError) =>
  ([text]: [string, number]) =>
    message.startsWith(text);

function replyTo(error: unknown): Reply {
  if (isDatabaseConnectionError(error)) return { status: 503, message: getDatabaseUnavailableMessage() };
  if (isBusy(error)) return { status: 503, message: BUSY };
  if (isDiskFull(error)) return { status: 507, message: 'The disk of the server is full' };
  if (error instanceof IntegrationError) {
    return { status: error.status, message: error.message, details: error.details };
  }
  if (error instanceof HttpError) return { status: error.status, message: error.message, data: error.data };
  if (error instanceof ModelValidationError) {
    const errors = error.errors.map(({ field, message }) => ({ field, message }));
    return { status: 400, message: 'Database validation error', errors };
  }
  if (error instanceof UniqueViolationError) {
    return { status: 409, message: 'Duplicate entry', field: error.fields[0]?.field };
  }
  if (error instanceof URIError) return { status: 400, message: 'The address cannot be read' };
  const { name, errors, message, stack } = error as Error & { errors?: unknown };
  if (name === 'ValidationError') return { status: 400, message: 'Validation error', errors };
  const details = settings.tellsDetails ? { error: message, stack } : {};
  return { status: 500, message: 'Internal server error', ...details };
}

const REFUSALS = [ForeignOriginError, HttpError, ModelValidationError, UniqueViolationError, URIError];

/** For the log. A refusal needs no stack; a parser hangs the whole body on its error, and a model the values that it refused. */
function withoutSecrets(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  if (REFUSALS.some(kind => error instanceof kind)) return error.message;
  if ('body' in error) return `${error.name} in the body of a request`;
  return error.cause ? `${error.stack}\nCaused by: ${withoutSecrets(error.cause)}` : error.stack;
}
