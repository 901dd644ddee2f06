/** Creates a new character and enters the world, starting from "New Game". */

import type { KeyPlayer } from './keyPlayer';

/** With random choices. */
export async function createRandomCharacter(player: KeyPlayer): Promise<void> {
  await player.waitForWindow('Who are your people?');
  await player.choose('Surprise me');
  await player.waitForWindow('This is you');
}

/** Page by page, with a given calling. `people` are the choices that lead to a race. */
export async function createCharacter(
  player: KeyPlayer,
  calling: string,
  people: readonly string[] = ['Breton'],
): Promise<void> {
  const pages: readonly (readonly [title: string, ...choices: string[]])[] = [
    ['Who are your people?', ...people],
    ['Are you a man or a woman?', 'Woman'],
    ['What do you live by?', calling],
    ['Where do you come from?', 'Let chance decide'],
  ];
  for (const [title, ...choices] of pages) {
    await player.waitForWindow(title);
    for (const choice of choices) await player.choose(choice);
  }
  // This page is only shown to characters with a reputation.
  if ((await player.title()) === 'What people will say') await player.choose('Go on');
  for (const title of ['What are you good at?', 'What have you practised?']) {
    await player.waitForWindow(title);
    await player.choose('Spend the rest for me');
    await player.choose('Go on');
  }
  await player.waitForWindow('Your face');
  await player.press('Enter');
  await player.waitForWindow('What is your name?');
  await player.choose('Suggest a name');
  await player.choose('Go on');
  await player.waitForWindow('This is you');
}

/** Starts the game and closes the two introductory messages. */
export async function enterWorld(player: KeyPlayer, wantsHints: boolean): Promise<void> {
  await player.choose('Begin');
  await player.waitForWorld();
  await player.waitForText('Cold stone');
  await player.press('Escape');
  await player.waitForText('a small voice');
  await player.choose(wantsHints ? 'Yes' : 'No');
  await player.waitForWindow('');
}
