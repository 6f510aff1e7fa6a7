import { plainText } from './plainText.ts';

/** A measure of liquids that the calculators know. */
export interface VolumeUnit {
  key: 'ml' | 'cc' | 'cl' | 'dl' | 'l';
  symbol: string;
  factorToMl: number;
  /** How shops write it, in either language. */
  words: readonly string[];
}

export const litre: VolumeUnit = {
  key: 'l',
  symbol: 'L',
  factorToMl: 1000,
  words: ['l', 'lt', 'lts', 'litro', 'litros', 'liter', 'liters', 'litre', 'litres'],
};

export const millilitre: VolumeUnit = {
  key: 'ml',
  symbol: 'ml',
  factorToMl: 1,
  words: ['ml', 'mililitro', 'mililitros', 'milliliter', 'milliliters', 'millilitre', 'millilitres'],
};

export const volumeUnits: readonly VolumeUnit[] = [
  millilitre,
  {
    key: 'cc',
    symbol: 'cc',
    factorToMl: 1,
    words: ['cc', 'cm3', 'cm³', 'centimetro cubico', 'centimetros cubicos'],
  },
  { key: 'cl', symbol: 'cl', factorToMl: 10, words: ['cl', 'centilitro', 'centilitros'] },
  { key: 'dl', symbol: 'dl', factorToMl: 100, words: ['dl', 'decilitro', 'decilitros'] },
  litre,
];

/** The measure that a text names: "Litros", "lts." or "L". */
export function resolveVolumeUnit(text: string | null | undefined): VolumeUnit | undefined {
  const word = plainText(text ?? '').replaceAll('.', '');
  return volumeUnits.find(({ words }) => words.includes(word));
}

interface MeasurementUnit {
  family: string;
  symbol: string;
  name: string;
}

/** The measure in which a product is counted, by its unit or by what somebody typed instead of one. */
export function volumeUnitOf(
  unit: MeasurementUnit | null | undefined,
  typed?: string | null,
): VolumeUnit | undefined {
  const names = unit?.family === 'volume' ? [unit.symbol, unit.name] : [typed];
  return names.map(resolveVolumeUnit).find(Boolean);
}

/** What people measure in who count in the given unit: nobody pours single millilitres. */
export const handyUnit = (unit: VolumeUnit) => (unit === millilitre ? litre : unit);

/** A volume in another measure. */
export const convertVolume = (amount: number, from: VolumeUnit, to: VolumeUnit) =>
  (amount * from.factorToMl) / to.factorToMl;
