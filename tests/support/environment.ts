import { vi } from 'vitest';
import { directory } from './directory.ts';

vi.mock('../../server/utils/constants.ts', async original => ({
  ...(await original<typeof import('../../server/utils/constants.ts')>()),
  SERVER_FOLDER: directory,
  // Hashing passwords would take a third of the time of all tests.
  BCRYPT: { SALT_ROUNDS: 4 },
}));
