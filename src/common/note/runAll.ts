/** Runs each of them. One that fails keeps no other from running, and is reported once they are through. */
export function runAll(runs: Iterable<() => void>): void {
  for (const run of runs) {
    try {
      run();
    } catch (error) {
      setTimeout(() => {
        throw error;
      });
    }
  }
}
