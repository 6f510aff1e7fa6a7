import { X509Certificate } from 'node:crypto';
import { json } from 'node:stream/consumers';
import { createSecureContext } from 'node:tls';

// A program of its own: a file can be made so that it keeps whoever opens it busy for minutes.
const { file, passphrase } = (await json(process.stdin)) as { file: string; passphrase: string };
const { context } = createSecureContext({ pfx: Buffer.from(file, 'base64'), passphrase });
process.stdout.write(new X509Certificate(context.getCertificate()).validTo);
