/** A horse without a rider: a sprite, or a 3D body if they are installed. */

import { FOE } from '../../core/codes/foes';
import { foeArchive } from '../../core/codes/textures';
import type { Lifetime } from '../../core/lifetime';
import type { MutableVec3 } from '../../core/units';
import { readSetting } from '../../systems/settings/settings';
import type { Stage } from '../stage';
import type { BodyWardrobe } from './bodyWardrobe';
import type { Creature } from './creatures';
import type { Horse3d } from './horseRig';

export interface StandingHorse {
  readonly creature: Creature;
  /** Replaces the sprite. Must be shown in each frame. */
  readonly round: Horse3d | null;
  /** The player has chosen another look since it was made. */
  isOutdated(): boolean;
}

/** Adds a horse to the stage until `life` ends. `locate` is called once it is loaded. */
export async function addHorse(
  stage: Pick<Stage, 'art' | 'creatures'>,
  wardrobe: Pick<BodyWardrobe, 'createHorse'>,
  life: Lifetime,
  locate: () => { readonly feet: MutableVec3; readonly yaw: number },
): Promise<StandingHorse | null> {
  const archive = foeArchive(FOE.Horse);
  await stage.art.showArchives([archive]);
  const isFlat = readSetting('Video', 'BillboardLook');
  const round = isFlat ? null : await wardrobe.createHorse();
  if (life.over) {
    round?.release();
    return null;
  }
  const figure = stage.art.renderer.createFigure(archive);
  const creature: Creature = {
    kind: 'companion',
    ...locate(),
    radius: 0.5,
    height: 1.8,
    figure,
    entity: null,
    dead: false,
  };
  stage.creatures.add(creature);
  if (round) {
    round.body.yaw = creature.yaw;
    figure.visible = false;
  }
  life.onEnd(() => {
    round?.release();
    stage.creatures.remove(creature);
    figure.release();
  });
  return { creature, round, isOutdated: () => readSetting('Video', 'BillboardLook') !== isFlat };
}
