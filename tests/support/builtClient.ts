import { mkdirSync, symlinkSync } from 'node:fs';

// Links the built client into the working directory of the tests, where the server looks for it.
mkdirSync('public');
symlinkSync(String(process.env.TEST_CLIENT), 'public/client');
