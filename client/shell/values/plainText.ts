/** A text as people compare it in a hurry: accents, capitals and blanks around it do not matter. */
export const plainText = (text: string) =>
  text
    .trim()
    .normalize('NFD')
    .replace(/\p{Mark}/gu, '')
    .toLowerCase();
