/*
 * Turns an uploaded invoice into structured data with the language model. extractInvoice picks the
 * path: a PDF is sent as its extracted text, a picture as the image itself. Both paths meet in
 * askModel, whose answer goes through normalizePayload, so callers get the same fields either way.
 * The source field tells them which path was taken, and a PDF also returns its raw text.
 */
import { settings } from '../../config/settings.ts';
import { IntegrationError } from '../../lib/errors.ts';
import type { RequestUser } from '../access/requestUser.ts';
import { askLanguageModel } from './askLanguageModel.ts';
import { normalizePayload } from './extractedInvoice.ts';
import { IMAGE_SYSTEM_PROMPT, SCHEMA_PROMPT, TEXT_SYSTEM_PROMPT } from './invoicePrompt.ts';
import { extractPdfText } from './pdf/pdfReader.ts';
import { isPdf, type Upload } from './uploads.ts';

/**
 * Measured in characters of extracted text. A scanned PDF usually yields hardly any.
 */
const MIN_TEXT_LENGTH = 40;

/** Extracts the data for an electronic invoice from a PDF or a picture. */
export async function extractInvoice(user: RequestUser, file: Upload | undefined) {
  if (!file?.buffer.length) {
    throw new IntegrationError(400, 'Debes adjuntar una factura en PDF o imagen.');
  }
  if (isPdf(file)) return extractFromPdf(user, file);
  if (isImage(file)) return extractFromImage(user, file);
  throw new IntegrationError(400, 'Formato no soportado. Usa PDF, JPG, PNG o WEBP.');
}

/**
 * Either the declared type or the file extension is enough.
 */
const isImage = ({ mimetype, originalname }: Upload) =>
  /^image\/(jpeg|png|webp)$/.test(mimetype) || /\.(jpe?g|png|webp)$/i.test(originalname);

async function extractFromPdf(user: RequestUser, file: Upload) {
  const raw_text = await extractPdfText(file);
  // Ends the request before the model is called, and points the user to the path for pictures.
  if (raw_text.length < MIN_TEXT_LENGTH) {
    throw new IntegrationError(
      422,
      'No se pudo leer texto suficiente del PDF. Si es una factura escaneada, sube una imagen JPG/PNG/WEBP del documento.',
    );
  }
  const content = `${SCHEMA_PROMPT}\n\nTEXTO DE LA FACTURA:\n${raw_text}`;
  return { source: 'pdf-text', raw_text, ...(await askModel(user, TEXT_SYSTEM_PROMPT, content)) };
}

async function extractFromImage(user: RequestUser, { mimetype, buffer }: Upload) {
  // The picture travels inside the request as a data URL. Base64 makes it about a third larger: 3
  // bytes take 4 characters.
  const url = `data:${mimetype};base64,${buffer.toString('base64')}`;
  const content = [
    { type: 'text', text: SCHEMA_PROMPT },
    { type: 'image_url', image_url: { url } },
  ];
  return { source: 'image-ocr', ...(await askModel(user, IMAGE_SYSTEM_PROMPT, content)) };
}

/**
 * The question is a plain text for PDFs and a list of text and image parts for pictures.
 */
async function askModel(user: RequestUser, system: string, question: unknown) {
  const { invoiceModel: model } = settings.documentReading;
  const answer = await askLanguageModel(user, { model, system, question, temperature: 0, max_tokens: 2600 });
  return normalizePayload(answer);
}
