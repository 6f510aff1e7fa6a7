/*
 * Builds the subject, plain text and HTML of the mail with a download link. The fixed texts are
 * chosen by platform, and the greeting and the link come from the caller. Both bodies say the
 * same, but escaping applies to the HTML alone, since entities would show up literally in plain
 * text.
 */
import { escapeHtml } from '../../../shared/html.ts';

export type Platform = 'android' | 'desktop';

/** Names of the settings that contain the links. */
export const DOWNLOAD_SETTINGS = {
  android: 'LUMIDORA_PLAY_STORE_URL or LUMIDORA_ANDROID_DOWNLOAD_URL',
  desktop: 'LUMIDORA_DESKTOP_DOWNLOAD_URL',
};

/**
 * The label and note enter the HTML without escaping, so characters such as < or & in them would
 * have to be written differently there.
 */
const TEXTS = {
  android: {
    label: 'Lumidora para Android',
    subject: 'Enlace de descarga de Lumidora para Android',
    note: 'Cuando la app este publicada en Play Store, este enlace debe apuntar a la ficha oficial.',
  },
  desktop: {
    label: 'Lumidora Desktop para Windows',
    subject: 'Enlace de descarga de Lumidora Desktop',
    note: 'Instala el archivo en Windows y abre Lumidora desde el acceso directo.',
  },
};

/** E-mail with the download link of an app, as text and as HTML. */
export function downloadMessage(platform: Platform, name: string, url: string) {
  const { label, subject, note } = TEXTS[platform];
  // An empty name gives "Hola," without a stray space before the comma.
  const greeting = name ? `Hola ${name},` : 'Hola,';
  const sentence = 'Este es tu enlace para descargar';
  // The empty entries become blank lines between the paragraphs.
  const text = [greeting, '', `${sentence} ${label}:`, url, '', note, '', 'Lumidora'].join('\n');
  // Serves both inside the quoted href and as visible text, where the recipient can copy it if the
  // button does not work.
  const address = escapeHtml(url);
  const html = `<div style="font-family: Arial, sans-serif; color: #1f2937; line-height: 1.5">
  <p>${escapeHtml(greeting)}</p>
  <p>${sentence} <strong>${label}</strong>:</p>
  <p><a href="${address}" style="${BUTTON}">Descargar Lumidora</a></p>
  <p style="word-break: break-all">${address}</p>
  <p style="color: #6b7280; font-size: 13px">${note}</p>
  <p>Lumidora</p>
</div>`;
  return { subject, text, html };
}

/**
 * Styles are inline because many mail programs drop style sheets. The constant may stand below
 * downloadMessage, which reads it when called, after the module has loaded.
 */
const BUTTON =
  'display: inline-block; padding: 12px 18px; border-radius: 8px; background: #1d4fd7; color: #ffffff; text-decoration: none';
