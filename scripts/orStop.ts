/** Whoever starts a script needs the sentence that says what to mend, and no stack. */
export function orStop<Result>(work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
