import { settings } from '../../config/settings.ts';
import { IntegrationError } from '../../lib/errors.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { chatCompletion, ModelError, type ModelTrouble, NO_KEY, type Question } from '../openaiService.ts';

/** Lets the language model read a document, with the key of the user's company or else the server's own. */
export const readWithModel = ({ company_id }: RequestUser, question: Question) =>
  chatCompletion(company_id, question, settings.documentReading.timeout).catch(explain);

/** A refused key is the shop's trouble with the model: with its status the user would be signed out here. */
const TROUBLES: Record<ModelTrouble, [status: number, message: string]> = {
  keyMissing: [500, NO_KEY],
  keyRefused: [502, 'OpenAI no acepta la clave de la empresa.'],
  switchedOff: [500, 'La lectura de documentos no esta disponible en este dispositivo.'],
  unreachable: [500, 'OpenAI no responde. Intenta de nuevo en unos minutos.'],
  unreadable: [502, 'OpenAI no devolvio un JSON valido.'],
};

/** Refusals that concern the document or the moment, by the status of the service, which the caller gets as well. */
const REFUSALS: Record<number, string> = {
  400: 'OpenAI no acepta este documento.',
  413: 'El documento es demasiado grande para OpenAI.',
  429: 'OpenAI recibe demasiadas solicitudes. Intenta de nuevo en unos minutos.',
};

function explain(error: unknown): never {
  if (!(error instanceof ModelError)) throw error;
  console.error('Document reading:', error.message);
  const { trouble, status = 0 } = error;
  const refusal = REFUSALS[status];
  throw refusal ? new IntegrationError(status, refusal) : new IntegrationError(...TROUBLES[trouble]);
}
