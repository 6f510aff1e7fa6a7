/*
 * Runs `authenticate` for requests under its mount path and defines no handlers.
 */
import { Router } from 'express';
import { authenticate } from '../middleware/authenticate.ts';

export const roleRoutes = Router().use(authenticate);
