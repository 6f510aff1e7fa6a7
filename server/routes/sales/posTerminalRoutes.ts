import { PosTerminalController } from '../../controllers/sales/posTerminalController.ts';
import { recordRoutes } from '../recordRoutes.ts';

export const posTerminalRoutes = recordRoutes('posTerminals', PosTerminalController);
