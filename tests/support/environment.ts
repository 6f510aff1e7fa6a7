import { vi } from 'vitest';
import { directory } from './directory.ts';

// Models read these while they load. What a mock loads by itself comes too late for that.
const constants = await vi.importActual<object>('../../server/utils/constants.ts');

vi.mock('../../server/utils/constants.ts', () => ({
  ...constants,
  SERVER_FOLDER: directory,
  // Hashing passwords would take a third of the time of all tests.
  BCRYPT: { SALT_ROUNDS: 4 },
}));

// Each look into a certificate starts a program, and a hundred shops hand in the same one.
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
