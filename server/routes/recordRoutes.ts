/*
 * Builds the same set of routes for different kinds of records. A caller supplies the resource
 * name, which selects the permissions, and the controller, which does the work; each call returns
 * a separate router.
 */
import { type RequestHandler, Router } from 'express';
import type { recordController } from '../controllers/recordController.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';
import { shortRead, urgentRead } from '../middleware/readPriority.ts';

/**
 * These names go to `can` unchanged, so each must also be a resource that the permissions know.
 */
type Resource = 'categories' | 'clients' | 'suppliers' | 'locations' | 'paymentMethods';

/**
 * CRUD routes for one kind of records, with their permissions. `dropdown` is the path of the list for select fields.
 */
export const recordRoutes = (
  resource: Resource,
  controller: ReturnType<typeof recordController> & { getForDropdown: RequestHandler },
  dropdown = '/dropdown/all',
) =>
  Router()
    .use(authenticate)
    .get(dropdown, can(resource, 'read'), urgentRead, controller.getForDropdown)
    .get('/', can(resource, 'read'), controller.getAll)
    .get('/:id', can(resource, 'read'), shortRead, controller.getById)
    .post('/', can(resource, 'create'), controller.create)
    .put('/:id', can(resource, 'update'), controller.update)
    .delete('/:id', can(resource, 'delete'), controller.delete);
