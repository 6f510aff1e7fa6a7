import { Router } from 'express';
import { FileController } from '../controllers/fileController.ts';
import { short } from '../middleware/aside.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';
import { discardUpload, uploadMiddleware } from '../middleware/uploadMiddleware.ts';

export const fileRoutes = Router()
  .use(authenticate)
  .post('/', can('files', 'create'), uploadMiddleware, FileController.createFile, discardUpload)
  .get('/:filename', can('files', 'read'), short, FileController.getFileByFilename)
  .delete('/:filename', can('files', 'delete'), FileController.deleteFile);
