import { Router } from 'express';
import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { short, urgent } from '../../middleware/aside.ts';
import { at, namedLocation, terminalOf } from '../../middleware/at.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';
import { PosTerminal } from '../../model/sales/posTerminal.ts';

const canRead = can('posTerminals', 'read');
const atTerminal = at(terminalOf(PosTerminal));

export const posTerminalRoutes = Router()
  .use(authenticate)
  .get('/dropdown/all', canRead, urgent, PosTerminalController.getForDropdown)
  .get('/', canRead, PosTerminalController.getAll)
  .get('/:id', canRead, short, PosTerminalController.getById)
  .post('/', can('posTerminals', 'create'), at(namedLocation), PosTerminalController.create)
  .put('/:id', can('posTerminals', 'update'), atTerminal, PosTerminalController.update)
  .delete('/:id', can('posTerminals', 'delete'), atTerminal, PosTerminalController.delete);
