import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { HttpError } from '../../lib/errors.ts';
import { FairSemaphore } from '../../lib/fairSemaphore.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';
import type { CertificateAnswer } from './certificateProgram.ts';

const PROGRAM = fileURLToPath(new URL('./certificateProgram.ts', import.meta.url));
/** Time limit for opening the file, in milliseconds. Starting the process may take longer on a busy machine. */
const OPENING_TIMEOUT_MS = 5000;
const PROCESS_TIMEOUT_MS = 60_000;

const openingQueue = new FairSemaphore(1, 20);

/**
 * Expiry date of the certificate in a P12 file. Throws if the certificate is unusable or has expired. Null if this
 * machine cannot check it: phones cannot start processes.
 */
export async function readCertificate(file: Buffer, passphrase: string): Promise<string | null> {
  const question = { file: file.toString('base64'), passphrase };
  const answer = await openingQueue.run(() => runProgram(question), Number.POSITIVE_INFINITY);
  if (!answer) return null;
  if ('trouble' in answer) throw new HttpError(400, refusalMessageOf(answer.trouble));
  const end = new Date(answer.end);
  if (end > new Date()) return formatBusinessDateTime(end);
  throw new HttpError(400, `El certificado venció el ${formatBusinessDateTime(end).slice(0, 10)}.`);
}

const refusalMessageOf = (trouble: string) =>
  /mac verify/i.test(trouble)
    ? 'La contraseña no abre el certificado.'
    : 'El archivo no es un certificado P12 válido.';

/** Undefined if the process could not run. */
async function runProgram(question: object): Promise<CertificateAnswer | undefined> {
  // Many certificates still use legacy ciphers, which Node.js disables by default.
  const running = promisify(execFile)(process.execPath, ['--openssl-legacy-provider', PROGRAM], {
    timeout: PROCESS_TIMEOUT_MS,
    killSignal: 'SIGKILL',
  });
  const { child } = running;
  child.stdout?.once('data', () => setTimeout(() => child.kill('SIGKILL'), OPENING_TIMEOUT_MS).unref());
  // A process that does not start rejects the promise below.
  child.stdin?.on('error', () => {}).end(JSON.stringify(question));
  try {
    return JSON.parse((await running).stdout);
  } catch (error) {
    if (!(error as { killed?: boolean }).killed) return undefined;
    throw new HttpError(400, 'El certificado P12 no se abrió a tiempo. Intenta de nuevo.');
  }
}
