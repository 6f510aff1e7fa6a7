import { Router } from 'express';
import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { short } from '../../middleware/aside.ts';
import { authenticate } from '../../middleware/authenticate.ts';
import { can } from '../../middleware/can.ts';

const canRead = can('posTerminals', 'read');

export const posTerminalRoutes = Router()
  .use(authenticate)
  .get('/dropdown/all', canRead, PosTerminalController.getPosTerminalsForDropdown)
  .get('/', canRead, PosTerminalController.getAllPosTerminals)
  .get('/:id', canRead, short, PosTerminalController.getPosTerminalById)
  .post('/', can('posTerminals', 'create'), PosTerminalController.createPosTerminal)
  .put('/:id', can('posTerminals', 'update'), PosTerminalController.updatePosTerminal)
  .delete('/:id', can('posTerminals', 'delete'), PosTerminalController.deletePosTerminal);
