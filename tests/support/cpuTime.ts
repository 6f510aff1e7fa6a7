/** How long this process has worked so far, in milliseconds. Whatever else keeps the machine busy does not count. */
export function cpuTime(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}
