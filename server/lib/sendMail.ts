import { once } from 'node:events';
import { type BlockList, connect } from 'node:net';
import { createTransport, type SendMailOptions, type SMTPTransportOptions } from 'nodemailer';
import { settings } from '../config/settings.ts';

interface MailAccount {
  host: string;
  port: number;
  /** True for TLS from the start; otherwise STARTTLS is used if the mail server offers it. */
  secure: boolean;
  /** Fails without TLS, so that the password is never sent unencrypted. */
  requireTLS?: boolean;
  /** Unset for mail servers that identify senders by their IP address. */
  user?: string | null;
  password?: string | null;
  /** Addresses to which the host name must not resolve, such as private networks. */
  barred?: BlockList | undefined;
}

/** The mail server refused a message, or the connection ended before its response. */
export class MailError extends Error {
  /** Error code of nodemailer, such as "EAUTH". As `code` it would be mistaken for a database connection error. */
  readonly trouble: string | undefined;

  constructor({ message, code }: Error & { code?: string }) {
    super(message);
    this.trouble = code;
  }
}

/** Sends a message. The timeout in milliseconds limits the silence of the mail server. */
export async function sendMail(
  { user, password, barred, ...server }: MailAccount,
  message: SendMailOptions,
  timeout = settings.mail.timeout,
): Promise<void> {
  const transport = createTransport({
    ...server,
    ...(user && { auth: { user, pass: password ?? '' } }),
    getSocket: barred && ((_, use) => openSocket(server, barred).then(socket => use(null, socket), use)),
    connectionTimeout: settings.mail.timeout,
    greetingTimeout: settings.mail.timeout,
    socketTimeout: timeout,
  } satisfies SMTPTransportOptions);
  await transport.sendMail(message).catch(error => {
    throw new MailError(error);
  });
}

/** Checks the address while connecting, because the host name may resolve to another one the next time. */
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
