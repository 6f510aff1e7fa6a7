import { mkdirSync, symlinkSync } from 'node:fs';

// Where every server of these tests looks for the built client.
mkdirSync('public');
symlinkSync(String(process.env.TEST_CLIENT), 'public/client');
