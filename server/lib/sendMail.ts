import { createTransport, type SendMailOptions } from 'nodemailer';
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
  { user, password, ...server }: MailAccount,
  message: SendMailOptions,
  patience = settings.mail.timeout,
): Promise<void> {
  const transport = createTransport({
    ...server,
    ...(user && { auth: { user, pass: password ?? '' } }),
    connectionTimeout: settings.mail.timeout,
    greetingTimeout: settings.mail.timeout,
    socketTimeout: patience,
  });
  await transport.sendMail(message).catch(error => {
    throw new MailError(error);
  });
}
