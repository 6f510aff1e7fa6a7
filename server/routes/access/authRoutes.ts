/*
 * Maps the account paths, from registration and login to profile and password, to the controller.
 * Sign-in is required route by route and not for the whole router, because users must be able to
 * register and log in before they have a session.
 */
import { Router } from 'express';
import { AuthController } from '../../controllers/access/authController.ts';
import { authenticate, requireRole } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { shortRead, urgentRead } from '../../middleware/readPriority.ts';

/**
 * `authenticate` has to precede `requireRole` and `can`, which judge the user it has identified.
 * `updateLoginCompanyState` is called once at setup, and the handler it returns keeps the state.
 */
export const authRoutes = Router()
  .post('/register', AuthController.register)
  .post('/login', AuthController.login)
  .get('/login-companies', urgentRead, AuthController.getLoginCompanies)
  .post('/login-companies/:id/deactivate', AuthController.updateLoginCompanyState(false))
  .post('/login-companies/:id/reactivate', AuthController.updateLoginCompanyState(true))
  .post('/recover-password', AuthController.recoverPassword)
  .post('/admin/password-reset', AuthController.adminResetPassword)
  // For all users, because the client learns changed permissions from it.
  .get('/profile', authenticate, requireRole, shortRead, AuthController.getProfile)
  .put('/profile', authenticate, can('profile', 'update'), AuthController.updateProfile)
  .put('/change-password', authenticate, AuthController.changePassword)
  .post('/refresh', authenticate, AuthController.refreshToken);
