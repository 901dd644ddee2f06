/**
 * Runs the callback of a timer, a socket or a notification. Logs an error and returns false: uncaught, it
 * would end the process for all players.
 */
export function catchErrors(what: string, work: () => void): boolean {
  try {
    work();
    return true;
  } catch (error) {
    console.error(`[service] ${what} failed:`, error);
    return false;
  }
}
