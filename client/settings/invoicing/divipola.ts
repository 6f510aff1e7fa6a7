/** Municipality and department, with the codes of the tax authority. */
export interface DivipolaEntry {
  department_code: string;
  department_name: string;
  /** Five digits. The first two are the department's code. */
  municipality_code: string;
  municipality_name: string;
}

type SourceRecord = Record<string, string | number | null | undefined>;

const OPEN_DATA = 'https://www.datos.gov.co/resource/gdxc-w37w.json?$limit=5000&$order=cod_dpto,cod_mpio';
const GEOPORTAL =
  'https://geoportal.dane.gov.co/mparcgis/rest/services/Divipola/' +
  'Cache_V_DP_DivipolaEntidadesTerritorialesLimitesMar_CNA/MapServer/9/query' +
  '?where=1%3D1&outFields=COD_DPTO,NOM_DPTO,COD_MPIO,NOM_MPIO' +
  '&returnGeometry=false&resultRecordCount=2000&f=json';

/** Loads the catalogue from the national open-data service, or else from the national geoportal. */
export async function loadPublicDivipolaCatalog(): Promise<DivipolaEntry[]> {
  const entries = await fetchPublicJson<SourceRecord[]>(OPEN_DATA)
    .then(normalizeDivipolaList)
    .catch(() => []);
  if (entries.length > 0) return entries;
  const { features = [] } = await fetchPublicJson<{ features?: { attributes?: SourceRecord }[] }>(GEOPORTAL);
  return normalizeDivipolaList(features.map(({ attributes = {} }) => attributes));
}

async function fetchPublicJson<Answer>(address: string): Promise<Answer> {
  const response = await fetch(address, {
    headers: { accept: 'application/json' },
    cache: 'no-store',
    signal: AbortSignal.timeout(20_000),
  });
  if (!response.ok) throw new Error(`DIVIPOLA catalog request failed with status ${response.status}`);
  return response.json();
}

/** Normalizes records of both services, whose member names differ in case. Drops incomplete records. */
export const normalizeDivipolaList = (records: SourceRecord[]): DivipolaEntry[] =>
  records
    .map(normalizeDivipolaRecord)
    .filter(entry => entry !== undefined)
    .sort((one, other) => (one.municipality_code < other.municipality_code ? -1 : 1));

function normalizeDivipolaRecord(record: SourceRecord): DivipolaEntry | undefined {
  const textOf = (...names: string[]) => String(names.map(name => record[name]).find(Boolean) ?? '').trim();
  const department = textOf('cod_dpto', 'COD_DPTO');
  const department_name = textOf('dpto', 'NOM_DPTO');
  const municipality = textOf('cod_mpio', 'COD_MPIO');
  const municipality_name = textOf('nom_mpio', 'NOM_MPIO');
  if (!department || !department_name || !municipality || !municipality_name) return undefined;
  return {
    department_code: department.padStart(2, '0'),
    department_name,
    municipality_code: municipality.padStart(5, '0'),
    municipality_name,
  };
}

const byName = ([, one]: [string, string], [, other]: [string, string]) => one.localeCompare(other);

export const departmentOptions = (catalog: DivipolaEntry[]) =>
  [...new Map(catalog.map(entry => [entry.department_code, entry.department_name]))].sort(byName);

/** Municipalities of a department, or all of them. */
export const municipalityOptions = (catalog: DivipolaEntry[], department: string) =>
  catalog
    .filter(({ department_code }) => !department || department_code === department)
    .map((entry): [string, string] => [entry.municipality_code, entry.municipality_name])
    .sort(byName);
