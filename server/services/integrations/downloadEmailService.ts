/*
 * Mails the link to the Android or desktop app to an address from a request that needs no session.
 * requestDownloadLink validates the address, spends both rate limits and cleans the name, then
 * hands over to sendDownloadLink. That one is exported as well and does none of these checks, so
 * other callers have to pass a valid address and a clean name. Missing settings are noticed when a
 * mail is about to be sent and end in a 503.
 */
import { isRecipient } from '../../../shared/email.ts';
import { settings } from '../../config/settings.ts';
import { HttpError } from '../../lib/errors.ts';
import { RateLimiter } from '../../lib/rateLimiter.ts';
import { sendMail } from '../../lib/sendMail.ts';
import { type JsonRecord, readText } from '../../utils/input.ts';
import { firstCharacters } from '../../utils/text.ts';
import type { RemoteAddress } from '../access/passwordRateLimiter.ts';
import { DOWNLOAD_SETTINGS, downloadMessage, type Platform } from './downloadMessage.ts';

const MAX_NAME_LENGTH = 80;

/** Rate limits per recipient and per connection, against flooding a mailbox and against mass mailing. */
const mailboxLimiter = new RateLimiter(5);
const connectionLimiter = new RateLimiter(20);

/** Sends a download link. Available without a session. */
export async function requestDownloadLink({ connection }: RemoteAddress, form: JsonRecord) {
  // Lower case makes different spellings of an address share one count in mailboxLimiter.
  const email = readText(form.email)?.trim().toLowerCase() ?? '';
  if (!isRecipient(email)) throw new HttpError(400, 'A valid email is required');
  // The connection is asked first, and its refusal ends the condition. A blocked connection
  // therefore does not use up the count of the mailbox it names.
  if (!connectionLimiter.consume(connection) || !mailboxLimiter.consume(email)) {
    throw new HttpError(429, 'Too many download-link requests. Please try again later.');
  }
  // Any other platform, or none, gets the desktop link.
  const isAndroid = readText(form.platform)?.trim().toLowerCase() === 'android';
  return sendDownloadLink(email, readName(form.name), isAndroid ? 'android' : 'desktop');
}

/** Keeps only letters, so that no links or phone numbers can be sent to strangers in the shop's name. */
function readName(name: unknown): string {
  // Combining marks stay, so that decomposed accents survive, as do apostrophes and hyphens. Each
  // run of other characters becomes one space: "Ana 300.55 Paz" becomes "Ana Paz".
  const words = (readText(name) ?? '').replace(/[^\p{L}\p{M}'-]+/gu, ' ').trim();
  // Trimmed again, because the cut may fall right after a space.
  return firstCharacters(words, MAX_NAME_LENGTH).join('').trim();
}

export async function sendDownloadLink(email: string, name: string, platform: Platform) {
  // A missing link stops here, before a message is built.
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

/**
 * An empty value counts as missing. The message contains the name of the setting, which tells the
 * operator what to fill in.
 */
function requireSetting(name: string, value: string | undefined): string {
  if (value) return value;
  throw new HttpError(503, `${name} is not configured`);
}
