import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { ensureUploadsDir, getUploadsDir } from '../../server/utils/pathUtils.ts';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

test('a phone keeps its uploads beside its data, in folders that exist', () => {
  const data = mkdtempSync(join(tmpdir(), 'vantiro-uploads-'));
  vi.stubEnv('LUMIDORA_MOBILE_DATA_DIR', data);
  const products = ensureUploadsDir('products');
  expect(products).toBe(join(data, 'uploads', 'products'));
  expect(existsSync(products)).toBe(true);
  expect(ensureUploadsDir('products')).toBe(products);
  rmSync(data, { recursive: true });
});

test('every other server keeps them beside its code, wherever it was started', () => {
  const home = resolve('server/uploads');
  vi.spyOn(process, 'cwd').mockReturnValue(tmpdir());
  expect(getUploadsDir()).toBe(home);
});
