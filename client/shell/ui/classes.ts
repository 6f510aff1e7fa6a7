/** Meaning of a colour. A word or an icon must say the same. */
export type Tone = 'brand' | 'good' | 'warn' | 'bad';

export const classes = (...names: (string | false | null | undefined)[]) =>
  names.filter(Boolean).join(' ') || undefined;
