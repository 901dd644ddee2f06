/** From the menu into the shared world, by the address that whoever hosts it was told. */

import type { KeyPlayer } from './keyPlayer';

/** As a friend does who was given it; the game trusts the service's own key from its next window on. */
export async function entersAddress(player: KeyPlayer, invitation: string): Promise<void> {
  await player.fromMenu('Play together');
  await player.window('Play together');
  await player.type(invitation);
  await player.press('Enter');
  await player.hears('opens once more');
  // The window goes before the key is let go.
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
