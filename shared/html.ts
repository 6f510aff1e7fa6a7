const SIGNS: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** A text as it stands in HTML, inside an attribute too. */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, sign => SIGNS[sign] ?? sign);
