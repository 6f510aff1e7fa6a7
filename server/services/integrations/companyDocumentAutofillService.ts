/*
 * Reads tax registration and invoicing software data from uploaded PDFs in two ways.
 * processDocuments takes two files, spends one of the session's attempts, extracts the texts,
 * searches them by patterns and then has the language model add to what was found.
 * processSoftwareDocument takes one file, relies on the patterns alone and spends no attempt. Both
 * refuse PDFs with too little text, and the attempts are counted in a limiter that all calls in
 * this module share.
 */
import { settings } from '../../config/settings.ts';
import { IntegrationError } from '../../lib/errors.ts';
import { RateLimiter } from '../../lib/rateLimiter.ts';
import { asJsonRecord, type JsonRecord, omitEmpty } from '../../utils/input.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { askLanguageModel } from './askLanguageModel.ts';
import { buildPrompt, type DocumentText, SYSTEM_PROMPT } from './autofillPrompt.ts';
import { type DianPatternData, extractDianPatternData } from './dianPatterns.ts';
import { extractPdfText } from './pdf/pdfReader.ts';
import { isPdf, type Upload } from './uploads.ts';

/** A PDF with fewer characters is scanned, or nearly empty. */
const MIN_TEXT_LENGTH = 80;

/** Two attempts per session, because every attempt costs the company money. */
const attemptLimiter = new RateLimiter(2, Number.POSITIVE_INFINITY);

/** Reads company data from its tax registration (RUT) and a document of the tax authority. */
export async function processDocuments(user: RequestUser, files: Upload[], token: string) {
  // The number and type of the files are checked before registerAttempt, so a wrong upload costs
  // the user no attempt.
  if (files.length !== 2) {
    throw new IntegrationError(400, 'Debes subir exactamente dos PDFs: RUT y documento DIAN.');
  }
  if (!files.every(isPdf)) throw new IntegrationError(400, 'Solo se permiten archivos PDF.');
  // Counted before anything is read: a PDF without enough text or a failing model uses up the
  // attempt too. The counts go into the errors of requireText and into the result, so the client
  // can show what is left.
  const attempts = registerAttempt(user, token);
  const documents = await Promise.all(files.map(readDocument));
  requireText(documents, attempts);
  const patternData = extractDianPatternData(documents.map(({ text }) => text));
  // A failing model is tolerated if the patterns found a test set, a software identifier or a
  // resolution number. The caller then gets the pattern data with a marker in missing. A PIN or
  // technical key alone is not enough, and the model's error goes on to the caller.
  const found = await askModel(user, documents, patternData).catch(error => {
    const { software, resolution } = patternData;
    if (!software.test_set_id && !software.identifier && !resolution.resolution) throw error;
    return { ...patternData, missing: ['openai_fallback'] };
  });
  return { ...found, attempts };
}

function registerAttempt({ user_id, company_id }: RequestUser, token: string) {
  // The end of the token tells sessions of the same user and company apart, so a session with
  // another token has its own count.
  const used = attemptLimiter.consume(`${user_id}:${company_id}:${token.slice(-24)}`);
  // No count from the limiter means that the limit was reached already, so the refusal reports 2
  // attempts used and 0 remaining.
  const attemptsUsed = used ?? attemptLimiter.limit;
  const attempts = {
    attemptsUsed,
    attemptsLimit: attemptLimiter.limit,
    attemptsRemaining: attemptLimiter.limit - attemptsUsed,
  };
  if (used) return attempts;
  throw new IntegrationError(
    429,
    'Ya procesaste documentos 2 veces en esta sesion. Completa los datos manualmente para evitar consumo innecesario.',
    attempts,
  );
}

/**
 * The name reaches both the prompt and the list of unreadable documents, hence the substitute for
 * a file without one.
 */
const readDocument = async (file: Upload): Promise<DocumentText> => ({
  name: file.originalname || 'documento.pdf',
  text: await extractPdfText(file),
});

function requireText(documents: DocumentText[], attempts: object) {
  // Returning a name keeps it and returning an empty array drops it, so the list holds just the
  // names of the documents with too little text. One such document is enough to refuse both.
  const emptyDocuments = documents.flatMap(({ name, text }) => (text.length < MIN_TEXT_LENGTH ? name : []));
  if (emptyDocuments.length === 0) return;
  throw new IntegrationError(
    422,
    'No se pudo leer suficiente texto de uno de los PDFs. Usa PDFs generados digitalmente o llena los datos manualmente.',
    { attempts, emptyDocuments },
  );
}

/**
 * The pattern data is used twice: in the question, as a hint for the model, and afterwards in the
 * merge, where it outranks the answer.
 */
async function askModel(user: RequestUser, documents: DocumentText[], patternData: DianPatternData) {
  const answer = await askLanguageModel(user, {
    model: settings.documentReading.companyDocumentModel,
    system: SYSTEM_PROMPT,
    question: buildPrompt(documents, patternData),
    temperature: 0,
    max_tokens: 2200,
  });
  return mergeExtractionResult(answer, patternData);
}

/** Values found by patterns take precedence over the model's. */
function mergeExtractionResult(answer: JsonRecord, { software, resolution, confidence }: DianPatternData) {
  return {
    company: asJsonRecord(answer.company),
    industry: asJsonRecord(answer.industry),
    software: mergeFields(software, answer.software),
    resolution: mergeFields(resolution, answer.resolution),
    confidence: { ...asJsonRecord(answer.confidence), ...confidence },
    missing: Array.isArray(answer.missing) ? answer.missing : [],
  };
}

/**
 * The order of the spreads decides. With a found pin of '' and identifier 'a', and an answer with
 * pin '1234' and identifier 'b', the result has pin '1234' and identifier 'a'. The first spread
 * keeps the keys that neither side could fill.
 */
const mergeFields = (found: Record<string, string>, answer: unknown) => ({
  ...found,
  ...asJsonRecord(answer),
  ...omitEmpty(found),
});

/** Reads data of the invoicing software from a document of the tax authority, without the model. */
export async function processSoftwareDocument(file: Upload | undefined) {
  // The optional chaining also covers a request without a file, and an empty file is refused
  // before the PDF reader sees it.
  if (!file?.buffer.length || !isPdf(file))
    throw new IntegrationError(400, 'Debes subir un PDF DIAN valido.');
  const text = await extractPdfText(file);
  if (text.length < MIN_TEXT_LENGTH) {
    throw new IntegrationError(
      422,
      'No se pudo leer suficiente texto del PDF DIAN. Usa un PDF generado digitalmente o completa los datos manualmente.',
    );
  }
  const { software, resolution, confidence, missing } = extractDianPatternData([text]);
  // One software value or the resolution number is enough to go on. A prefix, range or date
  // without the number still counts as nothing found.
  if (!Object.values(software).some(Boolean) && !resolution.resolution) {
    throw new IntegrationError(
      422,
      'No fue posible encontrar datos de software o set de pruebas en el PDF DIAN.',
    );
  }
  return { software, resolution, confidence, missing };
}
