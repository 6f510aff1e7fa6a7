/*
 * Stores, serves and deletes files, which are addressed by filename and not by id. Permission is
 * checked before the upload, and `discardUpload` runs only if the controller passes control on.
 */
import { Router } from 'express';
import { FileController } from '../controllers/fileController.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';
import { shortRead } from '../middleware/readPriority.ts';
import { discardUpload, uploadMiddleware } from '../middleware/uploadMiddleware.ts';

export const fileRoutes = Router()
  .use(authenticate)
  .post('/', can('files', 'create'), uploadMiddleware, FileController.createFile, discardUpload)
  .get('/:filename', can('files', 'read'), shortRead, FileController.getFileByFilename)
  .delete('/:filename', can('files', 'delete'), FileController.deleteFile);
