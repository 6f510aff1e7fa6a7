import { foldText } from './foldText.ts';

/** Unit of volume. */
export interface VolumeUnit {
  key: 'ml' | 'cc' | 'cl' | 'dl' | 'l';
  symbol: string;
  factorToMl: number;
  /** Spellings in both languages. */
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

/** Finds the unit by a spelling such as "Litros", "lts." or "L". */
export function resolveVolumeUnit(text: string | null | undefined): VolumeUnit | undefined {
  const word = foldText(text ?? '').replaceAll('.', '');
  return volumeUnits.find(({ words }) => words.includes(word));
}

interface MeasurementUnit {
  family: string;
  symbol: string;
  name: string;
}

/** Unit of volume of a product: its measurement unit, or the text that was typed instead. */
export function volumeUnitOf(
  unit: MeasurementUnit | null | undefined,
  typed?: string | null,
): VolumeUnit | undefined {
  const names = unit?.family === 'volume' ? [unit.symbol, unit.name] : [typed];
  return names.map(resolveVolumeUnit).find(Boolean);
}

/** Unit for typing a volume: litres for a product that is counted in millilitres. */
export const inputUnitFor = (unit: VolumeUnit) => (unit === millilitre ? litre : unit);

/** Converts a volume to another unit. */
export const convertVolume = (amount: number, from: VolumeUnit, to: VolumeUnit) =>
  (amount * from.factorToMl) / to.factorToMl;
