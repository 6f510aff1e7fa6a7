import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { ensureUploadsDir, getUploadsDir } from '../../server/utils/pathUtils.ts';
import { ROOT } from '../support/root.ts';

vi.unmock('../../server/utils/constants.ts');

afterEach(() => {
  vi.unstubAllEnvs();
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
  expect(getUploadsDir()).toBe(join(ROOT, 'server/uploads'));
});
