import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { HttpError } from '../../lib/errors.ts';
import { FairSemaphore } from '../../lib/fairSemaphore.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import type { CertificateAnswer } from './certificateProgram.ts';

const PROGRAM = fileURLToPath(new URL('./certificateProgram.ts', import.meta.url));
/** How long the opening of a file may take, in milliseconds. The program's own start can take longer on a busy machine. */
const PATIENCE = 5000;
const PATIENCE_WITH_START = 60_000;

const openings = new FairSemaphore(1, 20);

/**
 * Until when the certificate in a P12 file is valid; one with which nobody can sign is refused. Nothing when this
 * machine cannot tell, for a phone starts no programs.
 */
export async function readCertificate(file: Buffer, passphrase: string): Promise<string | null> {
  const question = { file: file.toString('base64'), passphrase };
  const answer = await openings.run(() => runProgram(question), Number.POSITIVE_INFINITY);
  if (!answer) return null;
  if ('trouble' in answer) throw new HttpError(400, refusalFor(answer.trouble));
  const end = new Date(answer.end);
  if (end > new Date()) return formatBusinessDateTime(end);
  throw new HttpError(400, `El certificado venció el ${formatBusinessDateTime(end).slice(0, 10)}.`);
}

const refusalFor = (trouble: string) =>
  /mac verify/i.test(trouble)
    ? 'La contraseña no abre el certificado.'
    : 'El archivo no es un certificado P12 válido.';

/** Nothing where the program could not do its work. */
async function runProgram(question: object): Promise<CertificateAnswer | undefined> {
  // Many certificates are still handed out in ciphers that Node.js no longer knows by itself.
  const running = promisify(execFile)(process.execPath, ['--openssl-legacy-provider', PROGRAM], {
    timeout: PATIENCE_WITH_START,
    killSignal: 'SIGKILL',
  });
  const { child } = running;
  child.stdout?.once('data', () => setTimeout(() => child.kill('SIGKILL'), PATIENCE).unref());
  // Where the program does not start, the promise tells.
  child.stdin?.on('error', () => {}).end(JSON.stringify(question));
  try {
    return JSON.parse((await running).stdout);
  } catch (error) {
    if (!(error as { killed?: boolean }).killed) return undefined;
    throw new HttpError(400, 'El certificado P12 no se abrió a tiempo. Intenta de nuevo.');
  }
}
