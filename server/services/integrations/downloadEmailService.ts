import { createTransport } from 'nodemailer';
import { settings } from '../../config/settings.ts';
import { Allowance } from '../../lib/allowance.ts';
import { HttpError } from '../../lib/errors.ts';
import { isEmail } from '../../utils/email.ts';
import { readText } from '../../utils/input.ts';
import { DOWNLOAD_SETTINGS, downloadMessage, type Platform } from './downloadMessage.ts';

const LONGEST_ADDRESS = 254;
const LONGEST_NAME = 80;

/** By the recipient alone: whoever sends from many places must not fill somebody's mailbox either. */
const messages = new Allowance(5, 15 * 60_000);

/** Sends somebody who is not signed in the link to an app. */
export async function requestDownloadLink(form: { email?: unknown; name?: unknown; platform?: unknown }) {
  const email = readText(form.email)?.trim().toLowerCase() ?? '';
  if (!isRecipient(email)) throw new HttpError(400, 'A valid email is required');
  if (!messages.use(email)) {
    throw new HttpError(429, 'Too many download-link requests. Please try again later.');
  }
  const isAndroid = readText(form.platform)?.trim().toLowerCase() === 'android';
  return sendDownloadLink(email, readName(form.name), isAndroid ? 'android' : 'desktop');
}

/** With one of the marks that mail programs give a meaning, one mailbox would have many addresses. */
const isRecipient = (email: string) =>
  email.length <= LONGEST_ADDRESS && isEmail(email) && !/[()<>[\]\\,;:"\p{Cc}]/u.test(email);

/** One short line: the message goes to strangers in the shop's name, and is no place for somebody else's text. */
function readName(name: unknown): string {
  const line = (readText(name) ?? '').replace(/[\s\p{Cc}]+/gu, ' ').trim();
  return [...line].slice(0, LONGEST_NAME).join('').trim();
}

export async function sendDownloadLink(email: string, name: string, platform: Platform) {
  const url = requireSetting(DOWNLOAD_SETTINGS[platform], settings.downloads[platform]);
  const { from, replyTo } = settings.mail;
  const to = { name: '', address: email };
  const message = { from, to, replyTo, ...downloadMessage(platform, name, url) };
  await openTransport()
    .sendMail(message)
    .catch(error => {
      // With its code, the failure would pass for a database that cannot be reached.
      throw new Error(error.message);
    });
  return { platform, sent_to: email };
}

function openTransport() {
  const { host, port, secure, user, password, timeout } = settings.mail;
  return createTransport({
    host: requireSetting('SMTP_HOST', host),
    port,
    secure,
    auth: { user: requireSetting('SMTP_USER', user), pass: requireSetting('SMTP_PASS', password) },
    connectionTimeout: timeout,
    greetingTimeout: timeout,
    socketTimeout: timeout,
  });
}

function requireSetting(name: string, value: string | undefined): string {
  if (value) return value;
  throw new HttpError(503, `${name} is not configured`);
}
