/** A local part, one at sign and a domain with a full stop inside, all without white space. */
export function isEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
}
