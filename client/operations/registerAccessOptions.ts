import type { TerminalAccess } from './TerminalAccessDialog.tsx';

/** Rights of users for the register and the sales of a terminal. */
export const REGISTER_ACCESS_OPTIONS: TerminalAccess = {
  path: '/pos-cash/terminals/access',
  title: 'terminalAccess.title',
  savedNote: 'terminalAccess.savedNote',
  actions: {
    'session.open': 'terminalAccess.actions.open',
    'session.close': 'terminalAccess.actions.close',
    'sale.credit.create': 'terminalAccess.actions.credit',
    'cart.quantity.decrease': 'terminalAccess.actions.decrease',
  },
};
