import { execFileSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { constants, copyFileSync, existsSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { databaseFile } from './newDatabase.ts';

/**
 * Must be the first import: fills the new SQLite file with a large shop. Cached between runs, because generating it
 * takes a minute.
 */
const [generator = '', ...others] = ['largeShop.ts', 'largeShopSales.ts'].map(name =>
  join(import.meta.dirname, name),
);
const version = hash('sha256', [generator, ...others].map(file => readFileSync(file, 'utf8')).join());
export const cachedShopFile = join(tmpdir(), `vantiro-large-shop-${version.slice(0, 12)}.sqlite`);
if (!existsSync(cachedShopFile))
  execFileSync(process.execPath, [generator, cachedShopFile], { stdio: 'inherit' });
copyFileSync(cachedShopFile, databaseFile, constants.COPYFILE_FICLONE);
