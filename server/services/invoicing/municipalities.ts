import { readFile } from 'node:fs/promises';

const FILE = new URL('./municipalities.tsv', import.meta.url);

/** All municipalities with their departments, with the codes of the tax authority. */
export async function listMunicipalities() {
  const [, ...lines] = (await readFile(FILE, 'utf8')).trim().split(/\r?\n/);
  return lines.map(line => {
    const [municipality_code = '', municipality_name, department_name] = line.split('\t');
    return {
      department_code: municipality_code.slice(0, 2),
      department_name,
      municipality_code,
      municipality_name,
      municipality_type: null,
    };
  });
}
