/**
 * A local part, one at sign and a domain with a full stop inside; in a form perhaps with blanks around it. The full
 * stop is the first one that can be it: with a choice, a long text would take hours.
 */
export const TYPED_EMAIL = /^\s*[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+\s*$/;

/** The same without any white space. */
export const isEmail = (text: string) => TYPED_EMAIL.test(text) && !/\s/.test(text);

const LONGEST_ADDRESS = 254;

/**
 * Whether mail can go there, and there alone. With one of the marks that mail programs give a meaning, one mailbox
 * would have many addresses.
 */
export const isRecipient = (email: string) =>
  email.length <= LONGEST_ADDRESS && isEmail(email) && !/[()<>[\]\\,;:"\p{Cc}]/u.test(email);
