import { withFiles } from './formReader.ts';

interface DocumentField {
  field: string;
  most?: number;
  megabytes: number;
}

/** Gives a handler the documents of a form as `request.files`. They are never written to the disk of the server. */
export const documentUpload = ({ field, most = 1, megabytes }: DocumentField) =>
  withFiles({ most, megabytes, read: form => form.array(field, most) });
