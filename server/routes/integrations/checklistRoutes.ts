/*
 * Defines two routers for checklists, one for the templates and one for the submissions. Each has
 * its own set of rights, so a role can be allowed to submit checklists without being able to
 * change templates.
 */
import { Router } from 'express';
import {
  ChecklistSubmissionController,
  ChecklistTemplateController,
} from '../../controllers/integrations/checklistController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';
import { checklistUpload, discardUpload } from '../../middleware/uploadMiddleware.ts';

/**
 * Templates carry no files, so no upload step is needed here.
 */
export const checklistTemplateRoutes = Router()
  .use(authenticate)
  .get('/', can('checklistTemplates', 'read'), ChecklistTemplateController.list)
  .get('/:id', can('checklistTemplates', 'read'), shortRead, ChecklistTemplateController.getById)
  .post('/', can('checklistTemplates', 'create'), ChecklistTemplateController.create)
  .put('/:id', can('checklistTemplates', 'update'), ChecklistTemplateController.update)
  .delete('/:id', can('checklistTemplates', 'delete'), ChecklistTemplateController.delete);

/**
 * The upload sits between permission check and controller: a refused request stops before it, and
 * the controller finds the files already processed. `discardUpload` is reached only when the
 * controller passes control on.
 */
export const checklistSubmissionRoutes = Router()
  .use(authenticate)
  .get('/', can('checklistSubmissions', 'read'), ChecklistSubmissionController.list)
  .get('/:id', can('checklistSubmissions', 'read'), shortRead, ChecklistSubmissionController.getById)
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
