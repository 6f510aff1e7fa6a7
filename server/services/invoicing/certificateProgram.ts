import { X509Certificate } from 'node:crypto';
import { writeSync } from 'node:fs';
import { json } from 'node:stream/consumers';
import { createSecureContext } from 'node:tls';

export type CertificateAnswer = { end: string } | { trouble: string };

// Child process that opens a P12 file: a manipulated file can block the process for minutes.
const { file, passphrase } = (await json(process.stdin)) as { file: string; passphrase: string };
// Signals that the process is ready. The parent's time limit for opening the file starts here.
writeSync(process.stdout.fd, '\n');
process.stdout.write(JSON.stringify(readExpiry()));

function readExpiry(): CertificateAnswer {
  try {
    const { context } = createSecureContext({ pfx: Buffer.from(file, 'base64'), passphrase });
    return { end: new X509Certificate(context.getCertificate()).validTo };
  } catch (error) {
    return { trouble: (error as Error).message };
  }
}
