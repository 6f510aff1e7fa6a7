/*
 * Reads the certificate and its password from an upload form, or throws a 400 that names the
 * missing part.
 */
import type { Request } from 'express';
import { IntegrationError } from '../../lib/errors.ts';
import type { Certificate } from '../../services/invoicing/invoicingChannel.ts';
import { uploadsOf } from '../integrations/integrationHandlers.ts';

export function readCertificateForm(request: Request): Certificate {
  const [file] = uploadsOf(request);
  // Rejects an empty file as well as a missing one. The upload must be held in memory, as `buffer`
  // is read.
  if (!file?.buffer.length) throw new IntegrationError(400, 'Debes adjuntar el certificado P12.');
  const password = request.body?.password;
  if (!password) throw new IntegrationError(400, 'Debes enviar la clave del certificado P12.');
  return { file: file.buffer, name: file.originalname || 'certificate.p12', password: String(password) };
}
