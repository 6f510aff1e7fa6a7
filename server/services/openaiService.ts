import { settings } from '../config/settings.ts';
import { Allowance } from '../lib/allowance.ts';
import { askOutside } from '../lib/askOutside.ts';
import { FairSemaphore } from '../lib/fairSemaphore.ts';
import { SETTINGS_KEYS } from '../utils/constants.ts';
import type { JsonRecord } from '../utils/input.ts';
import { findOwnerCompany } from './ownershipService.ts';
import { getSetting } from './settingsService.ts';

export type ModelTrouble = 'keyMissing' | 'keyRefused' | 'switchedOff' | 'unreachable' | 'unreadable';

/** Why the language model gave nothing that can be used. */
export class ModelError extends Error {
  readonly trouble: ModelTrouble;
  /** That of the service's answer, where there was one. */
  readonly status: number | undefined;

  constructor(trouble: ModelTrouble, message: string, status?: number) {
    super(message);
    this.trouble = trouble;
    this.status = status;
  }
}

export interface Question {
  /** What the model is told of its part. */
  system: string;
  /** A text, or parts of which some are pictures. */
  question: unknown;
  temperature: number;
  /** Whatever else the service understands. */
  [parameter: string]: unknown;
}

/** Whoever asks again and again costs somebody money, and the service lets nobody ask without end. */
const questions = new FairSemaphore(4, 10);

/**
 * Asks the language model with the key of a company, and gives the record with which it answers. The time that it may
 * take begins before the company's turn.
 */
export function chatCompletion(companyId: number, question: Question, timeout: number) {
  const end = performance.now() + timeout;
  return questions.run(() => ask(companyId, question, end - performance.now()), timeout);
}

async function ask(companyId: number, { system, question, ...parameters }: Question, timeout: number) {
  const { url, name } = settings.languageModel;
  const key = await requireApiKey(companyId);
  const { ok, status, body } = await askOutside(`${url}/chat/completions`, {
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
    throw new ModelError('unreachable', error.message);
  });
  if (ok) return readCompletion(body);
  // Its words may repeat a part of the key.
  const trouble = status === 401 || status === 403 ? 'keyRefused' : 'unreachable';
  throw new ModelError(trouble, `The language model answered with status ${status}`, status);
}

export const NO_KEY =
  "OpenAI API key not found. Configure the 'open_ai_api_key' setting or OPENAI_API_KEY in the backend environment.";

/** How often others may ask with the key of whoever runs the server: each company, and all of them together. */
const ofCompany = new Allowance(20);
const ofAll = new Allowance(200);

async function mayUseServerKey(companyId: number) {
  if (companyId === (await findOwnerCompany())) return true;
  return Boolean(ofCompany.use(String(companyId)) && ofAll.use('others'));
}

/** Read for each question, so that a new key counts at once. */
async function requireApiKey(companyId: number): Promise<string> {
  const { key, isOff } = settings.languageModel;
  const own = await getSetting(companyId, SETTINGS_KEYS.OPEN_AI.KEY_NAME);
  const chosen = (own?.setting_value || key).trim();
  if (!chosen) throw new ModelError('keyMissing', NO_KEY);
  if (isOff) throw new ModelError('switchedOff', 'The language model is switched off');
  // The error about a header that cannot be sent would show it.
  if (!/^[!-~]+$/.test(chosen))
    throw new ModelError('keyRefused', 'The language model cannot have such a key');
  if (!own?.setting_value && !(await mayUseServerKey(companyId))) {
    throw new ModelError('unreachable', 'The language model was asked too often with the key of the server');
  }
  return chosen;
}

/** The record in what the model says, which may stand between other words. */
function readCompletion(reply: unknown): JsonRecord {
  try {
    // biome-ignore lint/suspicious/noExplicitAny: whatever is missing on the way is a failure like any other
    const { content } = (reply as any).choices[0].message;
    return JSON.parse(content.slice(content.indexOf('{'), content.lastIndexOf('}') + 1));
  } catch {
    throw new ModelError('unreadable', 'The language model answered without JSON');
  }
}
