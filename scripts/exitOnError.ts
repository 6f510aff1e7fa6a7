/** Runs a function. If it throws, prints the message without a stack trace and exits. */
export function exitOnError<Result>(work: () => Result): Result {
  try {
    return work();
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
