/** Steps through the menu into the shared world. */

import type { KeyPlayer } from './keyPlayer';

/**
 * Enters the service's address, as a friend does who was given it. The window reopens, because the browser only trusts
 * the service's certificate from its next start.
 */
export async function entersAddress(player: KeyPlayer, invitation: string): Promise<void> {
  await player.fromMenu('Play together');
  await player.window('Play together');
  await player.type(invitation);
  await player.press('Enter');
  await player.hears('opens once more');
  // The window may close before the key is released, which then fails.
  await player.choose('Go on').catch(() => {});
  await player.opensAnew();
}

export async function signsIn(player: KeyPlayer): Promise<void> {
  await player.fromMenu('Play together');
  await player.window('Play together');
  await player.choose('Sign in or continue as guest');
  await player.window('Sign in');
  await player.choose('Continue as guest');
  await player.window('Play together');
}
