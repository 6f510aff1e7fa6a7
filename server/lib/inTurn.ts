const lastTurns = new Map<string, Promise<unknown>>();

/** Does the works of one key one after the other, in the order in which they came. */
export function inTurn<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  const turn = (lastTurns.get(key) ?? Promise.resolve()).then(work, work);
  lastTurns.set(key, turn);
  const leave = () => {
    if (lastTurns.get(key) === turn) lastTurns.delete(key);
  };
  turn.then(leave, leave);
  return turn;
}
