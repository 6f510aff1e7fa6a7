/** What a colour means. It never speaks alone: a word or an icon stands beside it. */
export type Tone = 'brand' | 'good' | 'warn' | 'bad';

export const classes = (...names: (string | false | null | undefined)[]) =>
  names.filter(Boolean).join(' ') || undefined;
