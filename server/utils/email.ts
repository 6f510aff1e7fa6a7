/** A local part, one at sign and a domain with a full stop inside, all without white space. */
export function isEmail(text: string): boolean {
  // The full stop is the first one that can be it: with a choice, a long text would take hours.
  return /^[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+$/.test(text);
}
