const lastRuns = new Map<string, Promise<unknown>>();

/** In-process mutex: work with the same key runs one after the other, in the order of the calls. */
export function runExclusive<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
  const run = (lastRuns.get(key) ?? Promise.resolve()).then(work, work);
  lastRuns.set(key, run);
  const removeKey = () => {
    if (lastRuns.get(key) === run) lastRuns.delete(key);
  };
  run.then(removeKey, removeKey);
  return run;
}
