import { dateTime, decimal, integer, NOW } from '../../lib/model/columns.ts';

/** Column definitions shared by the tables of registers and cash funds. */
export const amount = decimal(14, 2);
export const flag = integer().default(1);
export const now = dateTime().default(NOW);
export const stamps = { created_at: now, updated_at: now };
