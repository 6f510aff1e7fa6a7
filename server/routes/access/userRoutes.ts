/*
 * Routes to list, read and change users, each behind sign-in and the right for its own action.
 */
import { Router } from 'express';
import { UserController } from '../../controllers/access/userController.ts';
import { activityMiddleware } from '../../middleware/activityMiddleware.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead } from '../../middleware/readPriority.ts';

/**
 * Used for the list only. It comes after the permission check, so a refused request does not get
 * as far as being recorded.
 */
const recordView = activityMiddleware({ action: 'view', entityType: 'user' });

export const userRoutes = Router()
  .use(authenticate)
  .get('/', can('users', 'read'), recordView, UserController.getUsers)
  .get('/:id', can('users', 'read'), shortRead, UserController.getUserById)
  .post('/', can('users', 'create'), UserController.createUser)
  .put('/:id', can('users', 'update'), UserController.updateUser)
  .delete('/:id', can('users', 'delete'), UserController.deleteUser);
