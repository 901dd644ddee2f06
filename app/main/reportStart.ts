/**
 * Tells the starter, if it has started this copy, that the player sees a window or the reason why there is none.
 * Otherwise it would end this process after a while and start an older copy.
 */
export function reportStart(): void {
  if (process.connected) process.send?.('started', () => {});
}
