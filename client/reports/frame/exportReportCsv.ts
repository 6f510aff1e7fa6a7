import type { Language } from '../../shell/texts/language.ts';

type Value = string | number | null | undefined;
type ValueKind = 'money' | 'date';

/** Column of a CSV file. A text without a kind is escaped, so that spreadsheets do not convert it. */
export type CsvColumn<Row> = readonly [title: string, read: (row: Row) => Value, kind?: ValueKind];

interface ReportFile<Row> {
  language: Language;
  /** Parts of the file name: the report and its active filters. */
  name: readonly (string | false | undefined)[];
  today: string;
  columns: readonly CsvColumn<Row>[];
  /** Rows formatted by `formatCsvRows`, in any number of parts. */
  rows: readonly string[];
}

/** Spreadsheets read a file without this mark in a legacy encoding, in which accents are wrong. */
const BYTE_ORDER_MARK = '\uFEFF';

/** Downloads rows as a CSV file for spreadsheets. */
export function exportReportCsv<Row>({ language, name, today, columns, rows }: ReportFile<Row>) {
  const titles = formatLine(
    language,
    columns.map(([title]) => title),
  );
  const file = new Blob([BYTE_ORDER_MARK, titles, ...rows.flatMap(part => ['\n', part])], {
    type: 'text/csv;charset=utf-8;',
  });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `${[...name.filter(Boolean).map(slugOf), today].join('-')}.csv`;
  link.click();
  // Some browsers read the file only after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

const slugOf = (text: unknown) =>
  String(text)
    .replace(/[^a-z0-9]/gi, '-')
    .toLowerCase();

/** Column separators. In Spanish, the comma is the decimal separator, and spreadsheets expect a semicolon. */
const SEPARATORS = { es: ';', en: ',' };

export const formatCsvRows = <Row>(
  language: Language,
  columns: readonly CsvColumn<Row>[],
  rows: readonly Row[],
) =>
  rows
    .map(row => columns.map(([, read, kind]) => formatValue(language, read(row), kind)))
    .map(values => formatLine(language, values))
    .join('\n');

const formatLine = (language: Language, values: readonly string[]) =>
  values.map(quoteIfNeeded).join(SEPARATORS[language]);

function formatValue(language: Language, value: Value, kind?: ValueKind): string {
  if (typeof value !== 'number') return kind ? (value ?? '') : escapeText(value ?? '');
  const number = kind === 'money' ? value.toFixed(2) : String(value);
  return language === 'es' ? number.replace('.', ',') : number;
}

/** Texts that spreadsheets convert even if quoted: "0012" to 12, "12E5" to 1200000 and "3-4" to a date. */
const LOOKS_LIKE_NUMBER = /^[+-]?\d[\d.,:/e-]*$/i;

/** Prevents CSV injection: a text that begins like a formula would run. An invisible tab keeps numbers as text. */
function escapeText(text: string): string {
  if (LOOKS_LIKE_NUMBER.test(text)) return `\t${text}`;
  return /^[=+\-@\t\r]/.test(text) && text !== '-' ? `'${text}` : text;
}

/** Quotes values that contain any separator, because some spreadsheets split columns at all of them. */
const quoteIfNeeded = (text: string) => (/[",;\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
