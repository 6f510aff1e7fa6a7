import { recordOf } from '../../utils/input.ts';

export type Environment = 'HABILITATION' | 'PRODUCTION';

/** The tax authority counts its environments, and people write them in two languages. */
export function normalizeEnvironment(value: unknown): Environment {
  const isProduction = ['1', 'PRODUCTION', 'PRODUCCION'].includes(String(value ?? '').toUpperCase());
  return isProduction ? 'PRODUCTION' : 'HABILITATION';
}

/** The code of a municipality that may be given with its name, as in "05001 - Medellín", or as a record. */
export function extractMunicipalityCode(value: unknown): string | undefined {
  if (!value) return undefined;
  if (typeof value !== 'object') return beforeDash(value);
  const { code, display, id } = recordOf(value);
  if (code) return String(code);
  return display ? beforeDash(display) : textOf(id);
}

const beforeDash = (value: unknown) => String(value).split('-', 1)[0]?.trim();

/** The first two digits of a municipality name its department. */
export const departmentOf = (municipality: string | null | undefined) => municipality?.slice(0, 2);

/** A day as "2026-03-10"; what is no time stays as it is, and is refused where it is stored. */
export function normalizeDate(value: unknown): string | undefined {
  if (!value) return undefined;
  const time = new Date(value as string);
  return Number.isNaN(time.getTime()) ? String(value) : time.toISOString().slice(0, 10);
}

export const textOf = (value: unknown) =>
  value === undefined || value === null || value === '' ? undefined : String(value);

/** The first of the values that is not empty. */
export const firstFilled = (...values: unknown[]) => values.find(Boolean) ?? null;
