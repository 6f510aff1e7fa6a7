/** A column of a file, with what a row has there. */
export type CsvColumn<Row> = readonly [title: string, read: (row: Row) => string | number | null | undefined];

interface ReportFile<Row> {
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
export function exportReportCsv<Row>({ name, today, columns, rows }: ReportFile<Row>) {
  const titles = writeLine(columns.map(([title]) => title));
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

export const writeRows = <Row>(columns: readonly CsvColumn<Row>[], rows: readonly Row[]) =>
  rows.map(row => writeLine(columns.map(([, read]) => read(row)))).join('\n');

const writeLine = (values: readonly (string | number | null | undefined)[]) =>
  values.map(value => quoted(harmless(String(value ?? '')))).join(',');

const NUMBER = /^[+-]?\d+([.,]\d+)*$/;

/** A spreadsheet runs a text that begins like a formula, whoever wrote it. */
const harmless = (text: string) =>
  /^[=+\-@\t\r]/.test(text) && text !== '-' && !NUMBER.test(text) ? `'${text}` : text;

const quoted = (text: string) => (/[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
