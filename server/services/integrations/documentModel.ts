import { settings } from '../../config/settings.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { type JsonRecord, recordOf } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { chatCompletion, ModelError, type ModelTrouble, NO_KEY } from '../openaiService.ts';

interface Reading {
  model: string;
  system: string;
  /** The question: a text, or parts of which some are pictures. */
  content: unknown;
  longestAnswer: number;
}

/** Lets the language model read a document, with the key of the user's company or else the server's own. */
export async function readWithModel(user: RequestUser, reading: Reading): Promise<JsonRecord> {
  const { model, system, content, longestAnswer } = reading;
  const parameters = {
    model,
    temperature: 0,
    max_tokens: longestAnswer,
    response_format: { type: 'json_object' },
    messages: [
      { role: 'system', content: system },
      { role: 'user', content },
    ],
  } as const;
  const { timeout } = settings.documentReading;
  const reply = await chatCompletion(user.company_id, parameters, timeout).catch(explain);
  return readAnswer(reply);
}

const NO_JSON = 'OpenAI no devolvio un JSON valido.';

/** A refused key is the shop's trouble with the model: with its status the user would be signed out here. */
const TROUBLES: Record<ModelTrouble, [status: number, message: string]> = {
  keyMissing: [500, NO_KEY],
  keyRefused: [502, 'OpenAI no acepta la clave de la empresa.'],
  switchedOff: [500, 'La lectura de documentos no esta disponible en este dispositivo.'],
  unreachable: [500, 'OpenAI no responde. Intenta de nuevo en unos minutos.'],
  unreadable: [502, NO_JSON],
};

function explain(error: unknown): never {
  if (!(error instanceof ModelError)) throw error;
  console.error('Document reading:', error.message);
  throw new IntegrationError(...TROUBLES[error.trouble]);
}

/** The record in what the model says, which may stand between other words. */
function readAnswer(reply: unknown): JsonRecord {
  const { choices } = recordOf(reply);
  const [choice] = Array.isArray(choices) ? choices : [];
  const content = String(recordOf(recordOf(choice).message).content ?? '');
  try {
    const answer = JSON.parse(content.slice(content.indexOf('{'), content.lastIndexOf('}') + 1));
    return recordOf(answer);
  } catch {
    throw new IntegrationError(502, NO_JSON);
  }
}
