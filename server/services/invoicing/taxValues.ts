import { asJsonRecord } from '../../utils/input.ts';

export type Environment = 'HABILITATION' | 'PRODUCTION';

/** Accepts the tax authority's numeric codes, and names in English or Spanish. */
export function normalizeEnvironment(value: unknown): Environment {
  const isProduction = ['1', 'PRODUCTION', 'PRODUCCION'].includes(String(value ?? '').toUpperCase());
  return isProduction ? 'PRODUCTION' : 'HABILITATION';
}

/** Municipality code from a text that may include the name, such as "05001 - Medellín", or from a record. */
export function extractMunicipalityCode(value: unknown): string | undefined {
  if (!value) return undefined;
  if (typeof value !== 'object') return beforeDash(value);
  const { code, display, id } = asJsonRecord(value);
  if (code) return String(code);
  return display ? beforeDash(display) : textOf(id);
}

const beforeDash = (value: unknown) => String(value).split('-', 1)[0]?.trim();

/** Department code: the first two digits of a municipality code. */
export const departmentOf = (municipality: string | null | undefined) => municipality?.slice(0, 2);

/** Date such as "2026-03-10". An invalid one is returned unchanged, and refused when it is stored. */
export function normalizeDate(value: unknown): string | undefined {
  if (!value) return undefined;
  const time = new Date(value as string);
  return Number.isNaN(time.getTime()) ? String(value) : time.toISOString().slice(0, 10);
}

export const textOf = (value: unknown) =>
  value === undefined || value === null || value === '' ? undefined : String(value);

/** First value that is not empty. */
export const firstFilled = (...values: unknown[]) => values.find(Boolean) ?? null;
