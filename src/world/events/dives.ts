/**
 * Members of a band who explore the dungeon beside their camp. A player who enters it on that day meets them.
 */

import { FOE } from '../../core/codes/foes';
import { pick } from '../../core/random';
import { diveOf } from '../../life/roads/hideouts';
import { createFoe } from '../../rules/foes/createFoe';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import type { HideoutCamps } from './hideoutCamps';

const DIVERS = [FOE.Thief, FOE.Rogue, FOE.Burglar] as const;
const PARTY_SIZE = 3;

export function sendDivers(
  world: Uses<'clock' | 'controller' | 'player' | 'sharesLand'>,
  fights: Fights,
  camps: HideoutCamps,
): () => void {
  const bring = async (mapId: number) => {
    const { inner } = world.controller;
    const { stage } = fights;
    const band = camps
      .near()
      .find(
        (one) =>
          camps.dungeonBeside(one)?.mapTableData.mapId === mapId &&
          diveOf(one, world.clock.worldMinutes) === 'inside',
      );
    // A shared dungeon must be the same for every player.
    if (!band || !inner || !stage || world.sharesLand) return;
    // Members met there before are restored from the save first.
    await fights.peopled;
    await stage.prepare([...DIVERS]);
    if (stage.life.over || stage.foes.some(({ site }) => site === band.key)) return;
    const posts = fights.foePosts();
    // They are placed in the middle of the dungeon, on the way to its end.
    const middle = Math.floor(posts.length / 2);
    const taken = posts.slice(middle, middle + PARTY_SIZE);
    for (const position of taken) {
      const entity = createFoe(pick(stage.random, DIVERS), world.player.level, stage.random);
      const yaw = stage.random() * Math.PI * 2;
      const foe = stage.add(entity, { feet: position, yaw, owner: 'wanderer', site: band.key });
      camps.folk.nameMember(foe, band);
    }
    if (taken.length > 0) hudText(t('lw.dive.heard'));
  };
  return world.controller.entered.on(({ mode, location }) => {
    if (mode === 'dungeon' && location) void bring(location.mapTableData.mapId);
  });
}
