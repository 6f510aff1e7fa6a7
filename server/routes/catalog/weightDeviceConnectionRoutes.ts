/*
 * Manages connections to weighing devices and lets users read from or test one. The rights are
 * those for additional settings, as connections have none of their own.
 */
import { Router } from 'express';
import { weightDeviceConnectionController } from '../../controllers/catalog/weightDeviceConnectionController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';

const mayRead = can('settings.additionalSettings', 'read');
const mayUpdate = can('settings.additionalSettings', 'update');

/**
 * Testing is a POST but needs only the right to read, so users who cannot change a connection can
 * still test it.
 */
export const weightDeviceConnectionRoutes = Router()
  .use(authenticate)
  .get('/', mayRead, weightDeviceConnectionController.list)
  .post('/', mayUpdate, weightDeviceConnectionController.create)
  .put('/:id', mayUpdate, weightDeviceConnectionController.update)
  .delete('/:id', mayUpdate, weightDeviceConnectionController.remove)
  .get('/:id/read', mayRead, shortRead, weightDeviceConnectionController.read)
  .post('/:id/test', mayRead, weightDeviceConnectionController.test);
