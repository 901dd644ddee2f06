/** Creates a new character and enters the world, starting from "New Game". */

import type { KeyPlayer } from './keyPlayer';

/** With random choices. */
export async function becomesAnybody(player: KeyPlayer): Promise<void> {
  await player.window('Who are your people?');
  await player.choose('Surprise me');
  await player.window('This is you');
}

/** Page by page, with a given calling. */
export async function becomes(player: KeyPlayer, calling: string): Promise<void> {
  const pages: readonly (readonly [title: string, ...choices: string[]])[] = [
    ['Who are your people?', 'Breton'],
    ['Are you a man or a woman?', 'Woman'],
    ['What do you live by?', calling],
    ['Where do you come from?', 'Let chance decide'],
  ];
  for (const [title, ...choices] of pages) {
    await player.window(title);
    for (const choice of choices) await player.choose(choice);
  }
  // This page is only shown to characters with a reputation.
  if ((await player.title()) === 'What people will say') await player.choose('Go on');
  for (const title of ['What are you good at?', 'What have you practised?']) {
    await player.window(title);
    await player.choose('Spend the rest for me');
    await player.choose('Go on');
  }
  await player.window('Your face');
  await player.press('Enter');
  await player.window('What is your name?');
  await player.choose('Suggest a name');
  await player.choose('Go on');
  await player.window('This is you');
}

/** Starts the game and closes the two introductory messages. */
export async function wakes(player: KeyPlayer, wantsHints: boolean): Promise<void> {
  await player.choose('Begin');
  await player.inWorld();
  await player.hears('Cold stone');
  await player.press('Escape');
  await player.hears('a small voice');
  await player.choose(wantsHints ? 'Yes' : 'No');
  await player.window('');
}
