/*
 * Reads one certificate of at most 1 MB before the wrapped handler runs.
 */
import { withFiles } from './formReader.ts';

export const certificateUpload = withFiles({
  field: 'certificate',
  megabytes: 1,
  refusal: 'El certificado no puede pesar más de 1 MB.',
});
