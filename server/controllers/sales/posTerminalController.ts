/*
 * Manages point-of-sale terminals through `recordController`, with a dropdown endpoint beside the
 * standard ones. Calls that depend on who is asking pass the whole company user, while creating
 * and deleting pass just the company. Reading a single terminal needs a permission check first,
 * and creating one needs two required fields.
 */
import { HttpError } from '../../lib/errors.ts';
import {
  createTerminal,
  deleteTerminal,
  getTerminal,
  getTerminalsForDropdown,
  listTerminals,
  updateTerminal,
} from '../../services/terminals/posTerminalService.ts';
import { canUserAccessTerminal } from '../../services/terminals/terminalVisibility.ts';
import { failureTexts, handler, requireCompany, requireCompanyUser } from '../handler.ts';
import { recordController } from '../recordController.ts';

export const PosTerminalController = {
  getForDropdown: handler(
    failureTexts('get POS terminals for dropdown', 'retrieving POS terminals for dropdown'),
    async request => ({
      message: 'POS terminals retrieved successfully',
      data: await getTerminalsForDropdown(request.query, requireCompanyUser(request)),
    }),
  ),
  ...recordController({
    name: 'POS terminal',
    key: 'terminal_id',
    list: request => listTerminals(request.query, requireCompanyUser(request)),
    async get(request) {
      const { id } = request.params;
      const user = requireCompanyUser(request);
      // The access check must finish before the terminal is read, otherwise its data could reach a
      // user who may not see it. The lookup is then given the user's own company.
      if (await canUserAccessTerminal(user, id)) return getTerminal(id, user.company_id);
      throw new HttpError(403, 'No tienes permiso para ver este punto de venta');
    },
    create(request) {
      const { location_id, terminal_name } = request.body;
      // Tests for truthiness, so an empty name or a location of 0 is refused like a missing one.
      // The whole body is passed on, including optional fields such as `registers`.
      if (location_id && terminal_name) return createTerminal(request.body, requireCompany(request));
      throw new HttpError(400, 'Location ID and terminal name are required');
    },
    async update(request) {
      const { terminal_name, status, location_id, registers } = request.body;
      // Limits an update to these four fields; anything else in the body is dropped. Fields that
      // were not sent are present as undefined. The same object is returned as `changes`, so it
      // holds the requested values, not a comparison with the old ones.
      const changes = { terminal_name, status, location_id, registers };
      return {
        record: await updateTerminal(request.params.id, changes, requireCompanyUser(request)),
        changes,
      };
    },
    delete: request => deleteTerminal(request.params.id, requireCompany(request)),
    // `registers` comes from the second argument, while the other fields come from the created
    // record.
    describeCreated: ({ company_id, location_id, terminal_name, status }, { registers }) => ({
      company_id,
      location_id,
      terminal_name,
      status,
      registers,
    }),
    describeDeleted: ({ terminal_name }) => ({ terminal_name }),
  }),
};
