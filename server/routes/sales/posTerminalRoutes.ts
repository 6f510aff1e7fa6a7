/*
 * Routes requests for POS terminals. After sign-in and the check of the right, changes must also
 * pass a check of the location, while reads do not.
 */
import { Router } from 'express';
import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { authorizeAt, namedLocation, terminalOf } from '../../middleware/authorizeAt.ts';
import { can } from '../../middleware/can.ts';
import { shortRead, urgentRead } from '../../middleware/readPriority.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';

const canRead = can('posTerminals', 'read');
/**
 * Looks at the existing terminal, so it suits only routes with an id; `create` uses
 * `namedLocation` instead.
 */
const atTerminal = authorizeAt(terminalOf(PosTerminal));

/**
 * '/dropdown/all' has two segments, so '/:id' cannot capture it.
 */
export const posTerminalRoutes = Router()
  .use(authenticate)
  .get('/dropdown/all', canRead, urgentRead, PosTerminalController.getForDropdown)
  .get('/', canRead, PosTerminalController.getAll)
  .get('/:id', canRead, shortRead, PosTerminalController.getById)
  .post('/', can('posTerminals', 'create'), authorizeAt(namedLocation), PosTerminalController.create)
  .put('/:id', can('posTerminals', 'update'), atTerminal, PosTerminalController.update)
  .delete('/:id', can('posTerminals', 'delete'), atTerminal, PosTerminalController.delete);
