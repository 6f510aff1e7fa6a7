/** Normalizes a text for searching and comparing: accents, capitals and surrounding blanks do not matter. */
export const foldText = (text: string) =>
  text
    .trim()
    .normalize('NFD')
    .replace(/\p{Mark}/gu, '')
    .toLowerCase();
