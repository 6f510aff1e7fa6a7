import type { Language } from '../../shell/texts/language.ts';

type Value = string | number | null | undefined;
type Kind = 'money' | 'date';

/** A column of a file, with what a row has there. A text without a kind stays as it is. */
export type CsvColumn<Row> = readonly [title: string, read: (row: Row) => Value, kind?: Kind];

interface ReportFile<Row> {
  language: Language;
  /** The name of the report, and what narrows it. */
  name: readonly (string | false | undefined)[];
  today: string;
  columns: readonly CsvColumn<Row>[];
  /** The rows as `writeRows` has written them, in any number of parts. */
  rows: readonly string[];
}

/** Without this mark at its beginning, spreadsheets take a file for one without accents. */
const MARK = '\uFEFF';

/** Offers rows as a file that spreadsheets open. */
export function exportReportCsv<Row>({ language, name, today, columns, rows }: ReportFile<Row>) {
  const titles = writeLine(
    language,
    columns.map(([title]) => title),
  );
  const file = new Blob([MARK, titles, ...rows.flatMap(part => ['\n', part])], {
    type: 'text/csv;charset=utf-8;',
  });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `${[...name.filter(Boolean).map(slugOf), today].join('-')}.csv`;
  link.click();
  // Some browsers read it only after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

const slugOf = (text: unknown) =>
  String(text)
    .replace(/[^a-z0-9]/gi, '-')
    .toLowerCase();

/** In Spanish a comma stands in numbers, and spreadsheets expect another sign between columns. */
const SEPARATORS = { es: ';', en: ',' };

export const writeRows = <Row>(
  language: Language,
  columns: readonly CsvColumn<Row>[],
  rows: readonly Row[],
) =>
  rows
    .map(row => columns.map(([, read, kind]) => writeValue(language, read(row), kind)))
    .map(values => writeLine(language, values))
    .join('\n');

const writeLine = (language: Language, values: readonly string[]) =>
  values.map(quoted).join(SEPARATORS[language]);

function writeValue(language: Language, value: Value, kind?: Kind): string {
  if (typeof value !== 'number') return kind ? (value ?? '') : harmless(value ?? '');
  const number = kind === 'money' ? value.toFixed(2) : String(value);
  return language === 'es' ? number.replace('.', ',') : number;
}

/** Spreadsheets make 12 of "0012", 1200000 of "12E5" and a day of "3-4", also where these are quoted. */
const LIKE_NUMBER = /^[+-]?\d[\d.,:/e-]*$/i;

/** A tab, which nobody sees, keeps a text from being a number. A formula would run, whoever wrote it. */
function harmless(text: string): string {
  if (LIKE_NUMBER.test(text)) return `\t${text}`;
  return /^[=+\-@\t\r]/.test(text) && text !== '-' ? `'${text}` : text;
}

/** Some spreadsheets begin a column at any of these signs, whatever the others are parted by. */
const quoted = (text: string) => (/[",;\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
