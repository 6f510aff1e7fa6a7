import { normalizeName } from '../../utils/permissionCatalog.ts';

/** Code, name, symbol, family, decimal places, whether it is the base unit of its family, and sort order. */
const TABLE = [
  ['unit', 'Unidad', 'und', 'count', 0, true, 10],
  ['piece', 'Pieza', 'pz', 'count', 0, true, 20],
  ['tablet', 'Tableta', 'tab', 'count', 0, true, 30],
  ['gram', 'Gramo', 'g', 'weight', 3, true, 100],
  ['kilogram', 'Kilogramo', 'kg', 'weight', 3, false, 110],
  ['pound', 'Libra', 'lb', 'weight', 3, false, 120],
  ['milliliter', 'Mililitro', 'ml', 'volume', 3, true, 200],
  ['liter', 'Litro', 'L', 'volume', 3, false, 210],
  ['meter', 'Metro', 'm', 'length', 3, true, 300],
  ['centimeter', 'Centimetro', 'cm', 'length', 2, false, 310],
  ['square_meter', 'Metro cuadrado', 'm2', 'surface', 2, true, 320],
  ['dozen', 'Docena', 'doc', 'count', 3, false, 400],
  ['box', 'Caja', 'caja', 'package', 0, false, 500],
  ['blister', 'Blister', 'blister', 'package', 0, false, 510],
  ['pack', 'Paquete', 'paq', 'package', 0, false, 520],
] as const;

type Row = (typeof TABLE)[number];

const toUnit = ([code, name, symbol, family, precision, is_base, sort_order]: Row) => ({
  code,
  name,
  symbol,
  family,
  allows_decimals: precision > 0,
  precision,
  quantity_step: 1 / 10 ** precision,
  is_base,
  sort_order,
});

/** Predefined units. Most are only created when a product of the company uses them. */
export const DEFAULT_UNITS = TABLE.map(toUnit);

/** Unit of products without a known one. */
export const FALLBACK_UNIT = toUnit(TABLE[0]);

/** Units that every company has from the start. */
export const SEEDED_DEFAULT_UNIT_CODES: readonly string[] = ['unit', 'square_meter'];

/** Finds a predefined unit by code, symbol or name, ignoring case. */
export function matchDefaultUnit(text: string) {
  const wanted = normalizeName(text);
  return DEFAULT_UNITS.find(({ code, symbol, name }) =>
    [code, symbol, name].some(each => each.toLowerCase() === wanted),
  );
}
