import type { TerminalAccess } from '../TerminalAccessDialog.tsx';
import { CYCLES_PATH } from './operationalCash.ts';

/** Rights of users for the operational cash of a terminal. */
export const CASH_ACCESS_OPTIONS: TerminalAccess = {
  path: `${CYCLES_PATH}/access`,
  title: 'operationalCash.access',
  savedNote: 'operationalCash.accessSaved',
  actions: {
    'cycle.read': 'operationalCash.actions.readCycles',
    'cycle.create': 'operationalCash.actions.createCycles',
    'cycle.update': 'operationalCash.actions.updateCycles',
    'base.read': 'operationalCash.base',
    'inventory.read': 'operationalCash.actions.readInventory',
    'inventory.create': 'operationalCash.actions.moveInventory',
    'profit.read': 'operationalCash.actions.readProfit',
    'profit.create': 'operationalCash.actions.moveProfit',
    'movement.entry.create': 'operationalCash.types.IN',
    'movement.exit.create': 'operationalCash.types.OUT',
  },
};
