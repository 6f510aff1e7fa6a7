import { boundedText, deletedAt, integer, oneOf } from '../../lib/model/columns.ts';
import { defineModel } from '../../lib/model/model.ts';
import { hasMany } from '../../lib/model/relations.ts';

/** A till or counter. Its company is that of its location. */
export const PosTerminal = defineModel('PosTerminal', {
  table: 'pos_terminals',
  key: 'terminal_id',
  columns: {
    location_id: integer().references('Location', 'keep'),
    terminal_name: boundedText(1, 100).notEmpty(),
    status: oneOf('ACTIVE', 'INACTIVE').default('ACTIVE'),
    deleted_at: deletedAt(),
  },
  stamps: 'created',
  indexes: [['location_id'], ['status']],
  relations: {
    posSales: hasMany('PosSale', 'terminal_id'),
    registers: hasMany('CashRegister', 'terminal_id'),
  },
});
