/*
 * Lets signed-in users with the right to read domain event traces fetch recent entries, or those
 * of one trace by its id.
 */
import { Router } from 'express';
import { DomainEventTraceController } from '../controllers/domainEventTraceController.ts';
import { authenticate } from '../middleware/authenticate.ts';
import { can } from '../middleware/can.ts';

export const domainEventTraceRoutes = Router()
  .use(authenticate)
  .get('/', can('domainEventTraces', 'read'), DomainEventTraceController.getRecent)
  .get('/:traceId', can('domainEventTraces', 'read'), DomainEventTraceController.getByTraceId);
