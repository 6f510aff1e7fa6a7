import { HttpError } from '../../lib/errors.ts';
import { ActivityTrack } from '../../services/activityService.ts';
import {
  createTerminal,
  deleteTerminal,
  getTerminal,
  getTerminalsForDropdown,
  listTerminals,
  updateTerminal,
} from '../../services/terminals/posTerminalService.ts';
import { canUserAccessTerminal } from '../../services/terminals/terminalVisibility.ts';
import { failing, handler, requireCompany, sellerOf } from '../answer.ts';

export const PosTerminalController = {
  getPosTerminalsForDropdown: handler(
    failing('get POS terminals for dropdown', 'retrieving POS terminals for dropdown'),
    async request => ({
      message: 'POS terminals retrieved successfully',
      data: await getTerminalsForDropdown(request.query, sellerOf(request)),
    }),
  ),

  getAllPosTerminals: handler(
    failing('get all POS terminals', 'retrieving POS terminals'),
    async request => ({
      message: 'POS terminals retrieved successfully',
      ...(await listTerminals(request.query, sellerOf(request))),
    }),
  ),

  getPosTerminalById: handler(failing('get POS terminal by ID', 'retrieving POS terminal'), async request => {
    const { id } = request.params;
    const user = sellerOf(request);
    if (!(await canUserAccessTerminal(user, id))) {
      throw new HttpError(403, 'No tienes permiso para ver este punto de venta');
    }
    const terminal = await getTerminal(id, user.company_id);
    await ActivityTrack.viewed('pos_terminal', id, { userId: user.user_id });
    return { message: 'POS terminal retrieved successfully', data: terminal };
  }),

  createPosTerminal: handler(failing('create POS terminal', 'creating POS terminal'), async request => {
    const form = request.body;
    if (!form.location_id || !form.terminal_name) {
      throw new HttpError(400, 'Location ID and terminal name are required');
    }
    const terminal = await createTerminal(form, requireCompany(request));
    const { terminal_id, company_id, location_id, terminal_name, status } = terminal;
    await ActivityTrack.created('pos_terminal', terminal_id, {
      userId: request.user.user_id,
      description: { company_id, location_id, terminal_name, status, registers: form.registers },
    });
    return { status: 201, message: 'POS terminal created successfully', data: terminal };
  }),

  updatePosTerminal: handler(failing('update POS terminal', 'updating POS terminal'), async request => {
    const { terminal_name, status, location_id, registers } = request.body;
    const changes = { terminal_name, status, location_id, registers };
    const terminal = await updateTerminal(request.params.id, changes, requireCompany(request));
    await ActivityTrack.updated('pos_terminal', terminal.terminal_id, {
      userId: request.user.user_id,
      description: changes,
    });
    return { message: 'POS terminal updated successfully', data: terminal };
  }),

  deletePosTerminal: handler(failing('delete POS terminal', 'deleting POS terminal'), async request => {
    const { terminal_id, terminal_name } = await deleteTerminal(request.params.id, requireCompany(request));
    await ActivityTrack.deleted('pos_terminal', terminal_id, {
      userId: request.user.user_id,
      description: { terminal_name },
    });
    return { message: 'POS terminal deleted successfully' };
  }),
};
