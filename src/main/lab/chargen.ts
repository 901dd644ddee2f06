/** The character creation screens: `?lab=chargen`. `&stage=face` starts at that stage. */

import { seededRandom } from '../../core/random';
import { CharacterCreation, STAGES, type Stage } from '../../rules/character/chargen';
import { queryParam, reportLoaded } from '../../systems/pageReport';
import { createRandomCharacter, mountEnhancedChargen } from '../../ui/character/enhancedChargen';

export function showCreation(stage?: Stage): void {
  // Fixed seeds make the dice fall the same on each load.
  const creation = new CharacterCreation({ rolls: seededRandom(7), seedRandom: () => 7 });
  if (stage) {
    // A later stage needs the choices of those before it, so a random character is filled in
    // first. The stage is set afterwards, and the hits below act on that stage.
    createRandomCharacter(creation, seededRandom(Number(queryParam('seed') ?? 7)));
    creation.stage = stage;
    if (stage === 'biography') creation.applyHit({ pastByHand: true });
    if (stage === 'attributes') creation.applyHit({ roll: true });
  }
  void mountEnhancedChargen(creation);
}

export async function show(): Promise<void> {
  // An unknown or absent stage gives undefined, and creation then starts from the beginning.
  showCreation(STAGES.find((name) => name === queryParam('stage')));
  // Text changes its size when its font arrives, so the page is reported as loaded only after the
  // fonts and a short pause.
  await document.fonts.ready;
  setTimeout(() => reportLoaded(), 400);
}
