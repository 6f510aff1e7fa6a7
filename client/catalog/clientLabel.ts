import type { Contact } from './catalogTypes.ts';

/** Name of a client with the telephone number, which tells clients of the same name apart. */
export const clientLabel = ({ name, phone }: Pick<Contact, 'name' | 'phone'>) =>
  phone ? `${name} - ${phone}` : name;
