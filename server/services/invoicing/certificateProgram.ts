import { X509Certificate } from 'node:crypto';
import { writeSync } from 'node:fs';
import { json } from 'node:stream/consumers';
import { createSecureContext } from 'node:tls';

export type CertificateAnswer = { end: string } | { trouble: string };

// A program of its own: a file can be made so that it keeps whoever opens it busy for minutes.
const { file, passphrase } = (await json(process.stdin)) as { file: string; passphrase: string };
// Whoever waits counts the time from here.
writeSync(process.stdout.fd, '\n');
process.stdout.write(JSON.stringify(answer()));

function answer(): CertificateAnswer {
  try {
    const { context } = createSecureContext({ pfx: Buffer.from(file, 'base64'), passphrase });
    return { end: new X509Certificate(context.getCertificate()).validTo };
  } catch (error) {
    return { trouble: (error as Error).message };
  }
}
