/** Steps through the menu into the shared world. */

import type { KeyPlayer } from './keyPlayer';

/**
 * Enters the service's address, as a friend does who was given it. The window reopens, because the browser only trusts
 * the service's certificate from its next start.
 */
export async function enterAddress(player: KeyPlayer, invitation: string): Promise<void> {
  await player.chooseFromMenu('Play together');
  await player.waitForWindow('Play together');
  await player.type(invitation);
  await player.press('Enter');
  await player.waitForText('restarts once');
  // The window may close before the key is released, which then fails.
  await player.choose('Go on').catch(() => {});
  await player.waitForNewWindow();
}

export async function signIn(player: KeyPlayer): Promise<void> {
  await player.chooseFromMenu('Play together');
  await player.waitForWindow('Play together');
  await player.choose('Sign in or continue as guest');
  await player.waitForWindow('Sign in');
  await player.choose('Continue as guest');
  await player.waitForWindow('Play together');
}
