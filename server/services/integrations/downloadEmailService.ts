import { isRecipient } from '../../../shared/email.ts';
import { settings } from '../../config/settings.ts';
import { Allowance } from '../../lib/allowance.ts';
import { HttpError } from '../../lib/errors.ts';
import { sendMail } from '../../lib/sendMail.ts';
import { type JsonRecord, readText } from '../../utils/input.ts';
import { firstCharacters } from '../../utils/names.ts';
import type { Caller } from '../access/passwordTries.ts';
import { DOWNLOAD_SETTINGS, downloadMessage, type Platform } from './downloadMessage.ts';

const LONGEST_NAME = 80;

/** Whoever sends from many places must not fill somebody's mailbox, and nobody mails half the world from here. */
const toMailbox = new Allowance(5);
const fromConnection = new Allowance(20);

/** Sends somebody who is not signed in the link to an app. */
export async function requestDownloadLink({ connection }: Caller, form: JsonRecord) {
  const email = readText(form.email)?.trim().toLowerCase() ?? '';
  if (!isRecipient(email)) throw new HttpError(400, 'A valid email is required');
  if (!fromConnection.use(connection) || !toMailbox.use(email)) {
    throw new HttpError(429, 'Too many download-link requests. Please try again later.');
  }
  const isAndroid = readText(form.platform)?.trim().toLowerCase() === 'android';
  return sendDownloadLink(email, readName(form.name), isAndroid ? 'android' : 'desktop');
}

/** Nothing but letters: the message goes to strangers in the shop's name, and no other link or number may stand in it. */
function readName(name: unknown): string {
  const words = (readText(name) ?? '').replace(/[^\p{L}\p{M}'-]+/gu, ' ').trim();
  return firstCharacters(words, LONGEST_NAME).join('').trim();
}

export async function sendDownloadLink(email: string, name: string, platform: Platform) {
  const url = requireSetting(DOWNLOAD_SETTINGS[platform], settings.downloads[platform]);
  const { from, replyTo } = settings.mail;
  const to = { name: '', address: email };
  const message = { from, to, replyTo, ...downloadMessage(platform, name, url) };
  await sendMail(mailAccount(), message);
  return { platform, sent_to: email };
}

function mailAccount() {
  const { host, port, secure, user, password } = settings.mail;
  return {
    host: requireSetting('SMTP_HOST', host),
    port,
    secure,
    user: requireSetting('SMTP_USER', user),
    password: requireSetting('SMTP_PASS', password),
  };
}

function requireSetting(name: string, value: string | undefined): string {
  if (value) return value;
  throw new HttpError(503, `${name} is not configured`);
}
