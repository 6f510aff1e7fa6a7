import { expect, test } from 'vitest';
import { type CsvColumn, formatCsvRows } from '../../client/reports/frame/exportReportCsv.ts';
import { compareReportRows } from '../../client/reports/frame/reportRows.ts';
import { nameOfMonth, recentMonthOptions } from '../../client/reports/period/months.ts';
import { reconcileSelection, scopeParameters } from '../../client/reports/scope/scope.ts';

test.each([
  ['Sede Norte', 'Sede Norte'],
  ['Calle 5, local 2', '"Calle 5, local 2"'],
  ['Tubo de 2"', '"Tubo de 2"""'],
  ['Calle 5\nlocal 2', '"Calle 5\nlocal 2"'],
  ['=HYPERLINK("http://x")', '"\'=HYPERLINK(""http://x"")"'],
  ['+57 300 123', "'+57 300 123"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['-', '-'],
  [-5.5, '-5.5'],
  [null, ''],
  // Article codes that a spreadsheet would otherwise turn into numbers or dates.
  ['0012', '"\t0012"'],
  ['12E5', '"\t12E5"'],
  ['3-4', '"\t3-4"'],
  ['-7', '"\t-7"'],
])('a file holds %j as %s', (value, written) => {
  expect(formatCsvRows('en', [['', () => value]], [0])).toBe(written);
});

test('a file has the numbers of the language that is chosen', () => {
  const columns: CsvColumn<number>[] = [
    ['', quantity => quantity],
    ['', () => 'Calle 5; local 2'],
    ['', () => 2500, 'money'],
    ['', () => '24/12/2026', 'date'],
  ];
  expect(formatCsvRows('es', columns, [1.125, 3])).toBe(
    '"1,125";"Calle 5; local 2";"2500,00";24/12/2026\n3;"Calle 5; local 2";"2500,00";24/12/2026',
  );
  expect(formatCsvRows('en', columns, [1.125])).toBe('1.125,"Calle 5; local 2",2500.00,24/12/2026');
});

test('missing values are sorted last, in both directions', () => {
  const sorted = (isDescending: boolean) =>
    [2, null, 10, undefined].toSorted((a, b) => compareReportRows(a, b, isDescending));
  expect(sorted(false)).toEqual([2, 10, null, undefined]);
  expect(sorted(true)).toEqual([10, 2, null, undefined]);
  expect(['b', 'á', 'c'].toSorted((a, b) => compareReportRows(a, b, true))).toEqual(['c', 'b', 'á']);
});

test('the last twelve months are offered, each named in the language of the user', () => {
  const months = recentMonthOptions('2026-03-31');
  expect([months.length, months[0], months[3], months.at(-1)]).toEqual([12, '2026-03', '2025-12', '2025-04']);
  expect([nameOfMonth('2026-03', 'es'), nameOfMonth('2026-03', 'en')]).toEqual([
    'Marzo de 2026',
    'March 2026',
  ]);
});

test('a selected location includes its new terminals, and single terminals are added to it', () => {
  const terminalAt = (location_id: number, terminal_id: number) => {
    const terminal_name = `Caja ${terminal_id}`;
    return { location_id, terminal_id, terminal_name, display_name: terminal_name };
  };
  const places = {
    locations: [{ location_id: 1, name: 'Centro' }],
    terminals: [terminalAt(1, 10), terminalAt(1, 11), terminalAt(2, 20), terminalAt(2, 21)],
  };
  const known = reconcileSelection({ locationIds: [1, 3], terminalIds: [10, 20, 30] }, places);
  expect(known).toEqual({ locationIds: [1], terminalIds: [10, 11, 20] });
  expect(scopeParameters(known, places)).toEqual({ location_ids: '1', single_terminal_ids: '20' });
  expect(scopeParameters({ locationIds: [], terminalIds: [] }, places)).toEqual({});
});
