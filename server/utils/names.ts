const spanish = new Intl.Collator('es');

/** Sorts as people look things up. A database puts small letters and accents behind Z. */
export const byName = (a: { name: string }, b: { name: string }) => spanish.compare(a.name, b.name);
