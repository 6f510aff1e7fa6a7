import { vi } from 'vitest';
import { directory } from './directory.ts';

// Loaded here, not in the mock below: models read the constants during import, before an asynchronous mock resolves.
const constants = await vi.importActual<object>('../../server/utils/constants.ts');

vi.mock('../../server/utils/constants.ts', () => ({
  ...constants,
  SERVER_FOLDER: directory,
  // The usual cost of password hashes would take a third of the time of all tests.
  BCRYPT: { SALT_ROUNDS: 4 },
}));

// Cache of read certificates: reading one starts a program, and a hundred test shops upload the same file.
vi.mock('../../server/services/invoicing/certificates.ts', async original => {
  const { readCertificate } =
    await original<typeof import('../../server/services/invoicing/certificates.ts')>();
  const known = new Map<string, ReturnType<typeof readCertificate>>();
  return {
    readCertificate(file: Buffer, password: string) {
      const key = `${password} ${file.toString('base64')}`;
      const end = known.get(key) ?? readCertificate(file, password);
      known.set(key, end);
      return end;
    },
  };
});
