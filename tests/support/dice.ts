/** Returns one of its arguments. */
export type Pick = <Choice>(...choices: readonly Choice[]) => Choice;

/** Seeded random choice: the same seed gives the same choices in each run. */
export function dice(seed: number): Pick {
  let state = seed;
  return <Choice>(...choices: readonly Choice[]) => {
    state = (state * 48_271) % 2_147_483_647;
    return choices[state % choices.length] as Choice;
  };
}
