import { formatNumber } from '../../shell/values/formatNumber.ts';

/** "1.234,50" in Spanish; a dash for a missing number. */
export const formatDecimal = (number: number | null | undefined, decimals = 0) =>
  typeof number === 'number'
    ? formatNumber(number, { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
    : '-';

/** Rounds units and days to whole numbers, halves upwards. */
export const formatInteger = (number: number | null | undefined) =>
  formatDecimal(number && Math.floor(number + 0.5));

/** Formats a percentage. The language model returns 12 % as 0.12 or as 12. */
export function formatPercentage(
  share: number | null | undefined,
  decimalsOf: (percent: number) => number = usualDecimals,
) {
  if (share === null || share === undefined) return '-';
  const percent = share > 0 && share <= 1 ? share * 100 : share;
  return `${formatDecimal(percent, decimalsOf(percent))}%`;
}

const usualDecimals = (percent: number) => (Math.abs(percent) < 1 ? 2 : 1);
