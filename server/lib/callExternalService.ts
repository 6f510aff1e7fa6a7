interface ServiceRequest {
  /** GET by default. */
  method?: string;
  headers?: Record<string, string>;
  /** A form, or a value that is sent as JSON. */
  body?: unknown;
  /** Time limit for the whole response, in milliseconds. */
  timeout: number;
  /** `manual` by default, because the target of a redirect would receive the headers with their keys. */
  redirect?: 'follow' | 'manual';
}

/** An external service could not be reached, or its response was unusable. */
export class NoResponseError extends Error {
  /** False if no connection was made, so that the service cannot have received the request. */
  readonly mayHaveArrived: boolean;

  constructor({ message, cause }: Error) {
    // Sets no `cause`, which would be mistaken for a database connection error.
    super(`An outside service gave no usable answer: ${(cause as Error | undefined)?.message || message}`);
    const { syscall, errors = [] } = (cause ?? {}) as { syscall?: string; errors?: { syscall?: string }[] };
    const isUnconnected = (call?: string) => call === 'connect' || call === 'getaddrinfo';
    this.mayHaveArrived = ![syscall, ...errors.map(error => error.syscall)].some(isUnconnected);
  }
}

const MAX_RESPONSE_BYTES = 10 * 1024 * 1024;

/** Sends a request to an external service. Returns responses of any status; throws only if no usable one arrives. */
export async function callExternalService(
  url: string,
  { body, timeout, redirect = 'manual', ...options }: ServiceRequest,
) {
  try {
    const response = await fetch(url, {
      ...options,
      redirect,
      body: body instanceof URLSearchParams || body instanceof FormData ? body : JSON.stringify(body),
      signal: AbortSignal.timeout(Math.max(0, Math.round(timeout))),
    });
    const { ok, status, headers } = response;
    return { ok, status, headers: Object.fromEntries(headers), body: parseBody(await readText(response)) };
  } catch (error) {
    throw new NoResponseError(error as Error);
  }
}

async function readText({ body }: Response): Promise<string> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of body ?? []) {
    size += part.length;
    if (size > MAX_RESPONSE_BYTES) throw new Error('it is too long');
    parts.push(part);
  }
  return new TextDecoder().decode(Buffer.concat(parts));
}

/** Parses JSON; returns the text itself if it is none. */
function parseBody(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
