import { once } from 'node:events';
import { type BlockList, connect } from 'node:net';
import { createTransport, type SendMailOptions, type SMTPTransportOptions } from 'nodemailer';
import { settings } from '../config/settings.ts';

interface MailAccount {
  host: string;
  port: number;
  /** Encrypted from the first byte on; without it as soon as the mail server offers that. */
  secure: boolean;
  /** Rather sends nothing than a password that others can read. */
  requireTLS?: boolean;
  /** Some mail servers know their senders by their address. */
  user?: string | null;
  password?: string | null;
  /** Where it must not lie, whatever its name leads to. */
  barred?: BlockList | undefined;
}

/** A mail server did not take a message, or nobody knows whether it did. */
export class MailError extends Error {
  /** The mail program's word for it, as in "EAUTH". Called `code`, it would pass for a database that is away. */
  readonly trouble: string | undefined;

  constructor({ message, code }: Error & { code?: string }) {
    super(message);
    this.trouble = code;
  }
}

/** Hands a message to a mail server, which may stay silent for so many milliseconds while it takes it. */
export async function sendMail(
  { user, password, barred, ...server }: MailAccount,
  message: SendMailOptions,
  patience = settings.mail.timeout,
): Promise<void> {
  const transport = createTransport({
    ...server,
    ...(user && { auth: { user, pass: password ?? '' } }),
    getSocket: barred && ((_, use) => openSocket(server, barred).then(socket => use(null, socket), use)),
    connectionTimeout: settings.mail.timeout,
    greetingTimeout: settings.mail.timeout,
    socketTimeout: patience,
  } satisfies SMTPTransportOptions);
  await transport.sendMail(message).catch(error => {
    throw new MailError(error);
  });
}

/** The addresses are looked at as they are connected to: a name may lead elsewhere the next time. */
async function openSocket({ host, port }: MailAccount, blockList: BlockList) {
  const connection = connect({ host, port, blockList });
  try {
    await once(connection, 'connect', { signal: AbortSignal.timeout(settings.mail.timeout) });
    return { connection };
  } catch (error) {
    connection.destroy();
    throw error;
  }
}
