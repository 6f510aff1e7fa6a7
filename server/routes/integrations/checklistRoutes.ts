import { Router } from 'express';
import {
  ChecklistSubmissionController,
  ChecklistTemplateController,
} from '../../controllers/integrations/checklistController.ts';
import { aside } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { checklistUpload, discardUpload } from '../../middleware/uploadMiddleware.ts';

export const checklistTemplateRoutes = Router()
  .use(authenticate)
  .get('/', can('checklistTemplates', 'read'), aside, ChecklistTemplateController.list)
  .get('/:id', can('checklistTemplates', 'read'), ChecklistTemplateController.getById)
  .post('/', can('checklistTemplates', 'create'), ChecklistTemplateController.create)
  .put('/:id', can('checklistTemplates', 'update'), ChecklistTemplateController.update)
  .delete('/:id', can('checklistTemplates', 'delete'), ChecklistTemplateController.delete);

export const checklistSubmissionRoutes = Router()
  .use(authenticate)
  .get('/', can('checklistSubmissions', 'read'), aside, ChecklistSubmissionController.list)
  .get('/:id', can('checklistSubmissions', 'read'), ChecklistSubmissionController.getById)
  .post(
    '/',
    can('checklistSubmissions', 'create'),
    checklistUpload,
    ChecklistSubmissionController.create,
    discardUpload,
  )
  .put(
    '/:id',
    can('checklistSubmissions', 'update'),
    checklistUpload,
    ChecklistSubmissionController.update,
    discardUpload,
  );
