/**
 * Runs the callback of a timer, a socket or a notification. An error that left it would end the process for everybody;
 * here it is logged, and false comes back.
 */
export function contain(what: string, work: () => void): boolean {
  try {
    work();
    return true;
  } catch (error) {
    console.error(`[service] ${what} failed:`, error);
    return false;
  }
}
