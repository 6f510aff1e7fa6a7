import { settings } from '../config/settings.ts';
import { callExternalService } from '../lib/callExternalService.ts';
import { FairSemaphore } from '../lib/fairSemaphore.ts';
import { RateLimiter } from '../lib/rateLimiter.ts';
import { SETTINGS_KEYS } from '../utils/constants.ts';
import type { JsonRecord } from '../utils/input.ts';
import { findOwnerCompany } from './ownershipService.ts';
import { getSetting } from './settingsService.ts';

export type LanguageModelTrouble = 'keyMissing' | 'keyRefused' | 'switchedOff' | 'unreachable' | 'unreadable';

/** The language model gave no usable response. */
export class LanguageModelError extends Error {
  readonly trouble: LanguageModelTrouble;
  /** HTTP status of the response, if there was one. */
  readonly status: number | undefined;

  constructor(trouble: LanguageModelTrouble, message: string, status?: number) {
    super(message);
    this.trouble = trouble;
    this.status = status;
  }
}

export interface Question {
  /** System prompt. */
  system: string;
  /** A text, or a list of parts with texts and images. */
  question: unknown;
  temperature: number;
  /** Further parameters of the API. */
  [parameter: string]: unknown;
}

/** Limits concurrent requests per company and in total, because each costs money and the service has rate limits. */
const requestQueue = new FairSemaphore(4, 10);

/**
 * Sends a question to the language model with the API key of the company, and returns its JSON response. The timeout
 * includes waiting in the queue.
 */
export function chatCompletion(companyId: number, question: Question, timeout: number) {
  const end = performance.now() + timeout;
  return requestQueue.run(() => requestCompletion(companyId, question, end - performance.now()), timeout);
}

async function requestCompletion(
  companyId: number,
  { system, question, ...parameters }: Question,
  timeout: number,
) {
  const { url, name } = settings.languageModel;
  const key = await requireApiKey(companyId);
  const { ok, status, body } = await callExternalService(`${url}/chat/completions`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' },
    body: {
      model: name,
      response_format: { type: 'json_object' },
      messages: [
        { role: 'system', content: system },
        { role: 'user', content: question },
      ],
      ...parameters,
    },
    timeout,
  }).catch(error => {
    throw new LanguageModelError('unreachable', error.message);
  });
  if (ok) return readCompletion(body);
  // The message of the response is left out, because it may contain part of the key.
  const trouble = status === 401 || status === 403 ? 'keyRefused' : 'unreachable';
  throw new LanguageModelError(trouble, `The language model answered with status ${status}`, status);
}

export const API_KEY_MISSING =
  "OpenAI API key not found. Configure the 'open_ai_api_key' setting or OPENAI_API_KEY in the backend environment.";

/** Rate limits for other companies that use the API key of the server's owner: for each, and for all together. */
const companyLimiter = new RateLimiter(20);
const totalLimiter = new RateLimiter(200);

async function mayUseServerKey(companyId: number) {
  if (companyId === (await findOwnerCompany())) return true;
  return Boolean(companyLimiter.consume(String(companyId)) && totalLimiter.consume('others'));
}

/** Reads the key for each request, so that a new one applies immediately. */
async function requireApiKey(companyId: number): Promise<string> {
  const { key, isOff } = settings.languageModel;
  const own = await getSetting(companyId, SETTINGS_KEYS.OPEN_AI.KEY_NAME);
  const chosen = (own?.setting_value || key).trim();
  if (!chosen) throw new LanguageModelError('keyMissing', API_KEY_MISSING);
  if (isOff) throw new LanguageModelError('switchedOff', 'The language model is switched off');
  // Checked here, because the error for an invalid header would contain the key.
  if (!/^[!-~]+$/.test(chosen))
    throw new LanguageModelError('keyRefused', 'The language model cannot have such a key');
  if (!own?.setting_value && !(await mayUseServerKey(companyId))) {
    throw new LanguageModelError(
      'unreachable',
      'The language model was asked too often with the key of the server',
    );
  }
  return chosen;
}

/** Extracts the JSON object from the text of the model, which may contain other words around it. */
function readCompletion(reply: unknown): JsonRecord {
  try {
    // biome-ignore lint/suspicious/noExplicitAny: whatever is missing on the way is a failure like any other
    const { content } = (reply as any).choices[0].message;
    return JSON.parse(content.slice(content.indexOf('{'), content.lastIndexOf('}') + 1));
  } catch {
    throw new LanguageModelError('unreadable', 'The language model answered without JSON');
  }
}
