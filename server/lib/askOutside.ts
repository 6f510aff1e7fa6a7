interface Question {
  /** GET unless it is given. */
  method?: string;
  headers?: Record<string, string>;
  /** A form, or what becomes JSON. */
  body?: unknown;
  /** How long the whole answer may take, in milliseconds. */
  timeout: number;
  /** Whether another address may answer instead. It gets to see the headers, and with them the keys. */
  redirect?: 'follow' | 'manual';
}

/** An outside service gave no usable answer. */
export class NoAnswer extends Error {
  /** Whether it may have got the question all the same. */
  readonly mayHaveArrived: boolean;

  constructor({ message, cause }: Error) {
    // With its cause, the failure would pass for a database that cannot be reached.
    super(`An outside service gave no usable answer: ${(cause as Error | undefined)?.message || message}`);
    const { syscall, errors = [] } = (cause ?? {}) as { syscall?: string; errors?: { syscall?: string }[] };
    const isUnconnected = (call?: string) => call === 'connect' || call === 'getaddrinfo';
    this.mayHaveArrived = ![syscall, ...errors.map(error => error.syscall)].some(isUnconnected);
  }
}

const LARGEST_ANSWER = 10 * 1024 * 1024;

/** Asks an outside service. Every status is an answer; only a service that gives none in time is a failure. */
export async function askOutside(url: string, { body, timeout, redirect = 'manual', ...question }: Question) {
  try {
    const response = await fetch(url, {
      ...question,
      redirect,
      body: body instanceof URLSearchParams || body instanceof FormData ? body : JSON.stringify(body),
      signal: AbortSignal.timeout(Math.max(0, Math.round(timeout))),
    });
    const { ok, status, headers } = response;
    return { ok, status, headers: Object.fromEntries(headers), body: parsed(await readText(response)) };
  } catch (error) {
    throw new NoAnswer(error as Error);
  }
}

async function readText({ body }: Response): Promise<string> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of body ?? []) {
    size += part.length;
    if (size > LARGEST_ANSWER) throw new Error('it is too long');
    parts.push(part);
  }
  return new TextDecoder().decode(Buffer.concat(parts));
}

/** What the text says as JSON, or else the text. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
