import { execFile } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { HttpError } from '../../lib/errors.ts';
import { inTurn } from '../../lib/inTurn.ts';
import { formatBusinessDateTime } from '../../utils/businessTime.ts';

const PROGRAM = fileURLToPath(new URL('./certificateProgram.ts', import.meta.url));
/** In milliseconds. */
const PATIENCE = 5000;

/**
 * Until when the certificate in a P12 file is valid. Nothing when this machine cannot tell: some ciphers are known to
 * older programs alone, and a phone starts no programs.
 */
export async function readCertificate(file: Buffer, passphrase: string): Promise<string | null> {
  try {
    const end = await inTurn('certificate', () => runProgram({ file: file.toString('base64'), passphrase }));
    return formatBusinessDateTime(new Date(end));
  } catch (error) {
    const { stderr = '', syscall } = error as { stderr?: string; syscall?: string };
    if (syscall || /unsupported/i.test(stderr)) return null;
    if (/mac verify/i.test(stderr)) throw new HttpError(400, 'La contraseña no abre el certificado.');
    throw new HttpError(400, 'El archivo no es un certificado P12 válido.');
  }
}

async function runProgram(question: object): Promise<string> {
  const running = promisify(execFile)(process.execPath, [PROGRAM], {
    timeout: PATIENCE,
    killSignal: 'SIGKILL',
  });
  // Where the program does not start, the promise tells.
  running.child.stdin?.on('error', () => {}).end(JSON.stringify(question));
  return (await running).stdout;
}
