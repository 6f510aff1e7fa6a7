/** Uploaded document, held in memory. */
export type Upload = Pick<Express.Multer.File, 'buffer' | 'mimetype' | 'originalname'>;

export const isPdf = ({ mimetype, originalname }: Upload) =>
  mimetype === 'application/pdf' || /\.pdf$/i.test(originalname);
