/**
 * Email pattern for form fields, which allows surrounding spaces. Only the first full stop of the domain can match the
 * literal one: with alternatives, backtracking on a long text would take hours.
 */
export const TYPED_EMAIL = /^\s*[^\s@]+@[^\s@][^\s@.]*\.[^\s@]+\s*$/;

/** True for an email address without any white space. */
export const isEmail = (text: string) => TYPED_EMAIL.test(text) && !/\s/.test(text);

const MAX_ADDRESS_LENGTH = 254;

/**
 * True if the address is a single valid recipient. Refuses the special characters of mail headers, which could add
 * recipients or give one mailbox many spellings.
 */
export const isRecipient = (email: string) =>
  email.length <= MAX_ADDRESS_LENGTH && isEmail(email) && !/[()<>[\]\\,;:"\p{Cc}]/u.test(email);
