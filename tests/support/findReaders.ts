import { execFileSync } from 'node:child_process';

/** Ids of the processes that read an SQLite file for a server: the host that starts the others, the readers, or both. */
export function findReaders(file: string, program: 'hostProgram' | 'readerProgram' | '' = '') {
  const processes = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n');
  const isReader = new RegExp(`reading/${program || '\\w+'}\\.ts ${file}( |$)`);
  return processes.filter(line => isReader.test(line)).map(line => Number.parseInt(line, 10));
}
