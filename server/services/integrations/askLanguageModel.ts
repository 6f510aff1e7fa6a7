import { settings } from '../../config/settings.ts';
import { IntegrationError } from '../../lib/errors.ts';
import type { RequestUser } from '../access/requestUser.ts';
import {
  API_KEY_MISSING,
  chatCompletion,
  LanguageModelError,
  type LanguageModelTrouble,
  type Question,
} from '../openaiService.ts';

/** Sends a document to the language model, with the API key of the company or else of the server. */
export const askLanguageModel = ({ company_id }: RequestUser, question: Question) =>
  chatCompletion(company_id, question, settings.documentReading.timeout).catch(throwIntegrationError);

/** A refused key becomes a 502: the client would take a 401 for its own session and sign the user out. */
const ERRORS_BY_TROUBLE: Record<LanguageModelTrouble, [status: number, message: string]> = {
  keyMissing: [500, API_KEY_MISSING],
  keyRefused: [502, 'OpenAI no acepta la clave de la empresa.'],
  switchedOff: [500, 'La lectura de documentos no esta disponible en este dispositivo.'],
  unreachable: [500, 'OpenAI no responde. Intenta de nuevo en unos minutos.'],
  unreadable: [502, 'OpenAI no devolvio un JSON valido.'],
};

/** Errors caused by the document or by rate limits. The client receives the language model's status. */
const REFUSALS_BY_STATUS: Record<number, string> = {
  400: 'OpenAI no acepta este documento.',
  413: 'El documento es demasiado grande para OpenAI.',
  429: 'OpenAI recibe demasiadas solicitudes. Intenta de nuevo en unos minutos.',
};

function throwIntegrationError(error: unknown): never {
  if (!(error instanceof LanguageModelError)) throw error;
  console.error('Document reading:', error.message);
  const { trouble, status = 0 } = error;
  const refusal = REFUSALS_BY_STATUS[status];
  throw refusal ? new IntegrationError(status, refusal) : new IntegrationError(...ERRORS_BY_TROUBLE[trouble]);
}
