/*
 * Stores, looks up and deletes records of uploaded images, scoped to the user's company, and logs
 * each of these actions. A record keeps just the file name in `file_url`; the absolute URL is
 * built anew for each response, so it follows the host the client used.
 */
import type { Request } from 'express';
import { HttpError } from '../lib/errors.ts';
import { ActivityTrack } from '../services/activityService.ts';
import { createFile, deleteFile, requireFile } from '../services/fileService.ts';
import { failureTexts, handler, requireCompany } from './handler.ts';

/** Absolute URL of an image, with the host by which the client reaches this server. */
const fullUrl = (request: Request, name: string) =>
  `${request.protocol}://${request.get('host')}/uploads/${name}`;

export const FileController = {
  createFile: handler(failureTexts('upload file', 'uploading file'), async request => {
    const { file: upload, body, user } = request;
    // Checked first, so that a request without a file creates neither a record nor a log entry.
    if (!upload) throw new HttpError(400, 'No file uploaded. Please select an image file.');
    // Picks these four properties because they go into both the response and the activity log;
    // anything else the upload holds stays out of them.
    const { filename, originalname, size, mimetype } = upload;
    const fileInfo = { filename, originalname, size, mimetype };
    // An empty `alt_text` also falls back to the original name, for example "logo.png".
    const file = await createFile({
      file_url: filename,
      alt_text: body.alt_text || originalname,
      uploaded_by: user.user_id,
      company_id: requireCompany(request),
    });
    // Needs the id that `createFile` has just assigned.
    await ActivityTrack.created('file', file.id, { userId: user.user_id, description: fileInfo });
    return {
      status: 201,
      message: 'File uploaded successfully',
      data: { ...file.toJSON(), full_url: fullUrl(request, filename), fileInfo },
    };
  }),

  getFileByFilename: handler(failureTexts('get file by filename', 'retrieving file'), async request => {
    const file = await requireFile(requireCompany(request), String(request.params.filename));
    // Reached only if `requireFile` has not thrown, so failed lookups are not logged as views.
    await ActivityTrack.viewed('file', file.id, { userId: request.user.user_id });
    return {
      message: 'File retrieved successfully',
      data: { ...file.toJSON(), full_url: fullUrl(request, file.file_url) },
    };
  }),

  deleteFile: handler(failureTexts('delete file', 'deleting file'), async request => {
    // The id and name must be taken from the result, since the record is gone when the log entry
    // is written.
    const { file_url, id } = await deleteFile(requireCompany(request), String(request.params.filename));
    await ActivityTrack.deleted('file', id, {
      userId: request.user.user_id,
      description: { file_url, filename: file_url },
    });
    return { message: 'File deleted successfully' };
  }),
};
