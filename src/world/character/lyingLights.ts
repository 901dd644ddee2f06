/** Torches and lanterns on the ground: they burn on, light the place and can be picked up. */

import { SOUND } from '../../core/codes/sounds';
import { MISSILES_ARCHIVE } from '../../core/codes/textures';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { BillboardBatch, Light } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { lightKind } from '../../rules/items/lights';
import { DROPPED } from '../../rules/items/pack';
import type { FightStage } from '../../scenes/foes/fightStage';
import { HEAP_RECORD, type ItemPile, restingPlace } from '../../scenes/foes/itemPiles';
import { FLAME_RECORD } from '../../scenes/foes/missileSprites';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { FLAME } from './carriedLight';

/** Size of the flame in metres, and height of its light above the ground. */
const FLAME_SIZE_M = 0.22;
const LIGHT_HEIGHT_M = 0.9;
/** Metres from the ground to the flame. */
const FLAME_HEIGHT_M = 0.28;
const FRAMES_PER_SECOND = 12;

interface Lying {
  readonly pile: ItemPile;
  readonly item: ItemRecord;
  readonly light: Light;
  readonly flame: BillboardBatch | null;
}

export class LyingLights {
  #lying: Lying[] = [];
  #stage: FightStage | null = null;
  /** Game minute up to which fuel was used. */
  #burnedUntil: number;
  #seconds = 0;

  constructor(
    private readonly world: Uses<'clock' | 'playAt' | 'renderer'>,
    private readonly fights: Fights,
    /** Reach compared with the same light in the hand. */
    private readonly brightness: () => number,
  ) {
    this.#burnedUntil = world.clock.ownMinutes;
  }

  /** Puts a burning light on the ground below a point. */
  lay(item: ItemRecord, point: Vec3): void {
    const stage = this.fights.stage;
    if (!stage) return;
    const at = restingPlace(stage.stage.collider, point);
    item.alight = true;
    this.#kindle(stage, stage.piles.seedPile([item], at, { owner: DROPPED, record: HEAP_RECORD }), item);
    this.world.playAt(SOUND.ArrowHit, at, 0.4);
  }

  /** Takes the burning light out of a pile. Null if it has none. */
  take(pile: ItemPile): ItemRecord | null {
    const lying = this.#lying.find((one) => one.pile === pile);
    if (!lying) return null;
    pile.items.splice(pile.items.indexOf(lying.item), 1);
    this.#putOut(lying);
    this.fights.stage?.piles.refresh(pile);
    return lying.item;
  }

  #kindle(stage: FightStage, pile: ItemPile, item: ItemRecord): void {
    const { renderer } = this.world;
    const [x, y, z] = pile.position;
    if ((stage.waterAt(x, z) ?? -Infinity) > y + FLAME_HEIGHT_M) {
      delete item.alight;
      return;
    }
    const reach = (lightKind(item.templateIndex)?.reach ?? 0) * this.brightness();
    const hasFlame = renderer.hasArchive(MISSILES_ARCHIVE);
    this.#lying.push({
      pile,
      item,
      light: renderer.createLight(pile.position, FLAME, reach, true),
      flame: hasFlame
        ? renderer.createBillboardBatch(MISSILES_ARCHIVE, FLAME_RECORD, FLAME_SIZE_M, [pile.position])
        : null,
    });
  }

  /** A burnt-out torch disappears; a lantern stays and can be refilled. */
  #burnOut(lying: Lying): void {
    const { item, pile } = lying;
    delete item.burnsFor;
    if (lightKind(item.templateIndex)?.fuel === null) this.take(pile);
    else this.#putOut(lying);
  }

  #putOut(lying: Lying): void {
    delete lying.item.alight;
    this.#lying.splice(this.#lying.indexOf(lying), 1);
    lying.light.release();
    lying.flame?.release();
  }

  update(seconds: number): void {
    this.#seconds += seconds;
    const { clock } = this.world;
    if (this.fights.stage !== this.#stage) this.#enter(this.fights.stage);
    const minutes = Math.max(0, Math.floor(clock.ownMinutes - this.#burnedUntil));
    this.#burnedUntil += minutes;
    for (const lying of [...this.#lying]) {
      const { pile, item, light, flame } = lying;
      const [x, y, z] = pile.position;
      copyPoint(light.position, [x, y + LIGHT_HEIGHT_M, z]);
      if (flame) {
        copyPoint(flame.positions[0]!, [x, y + FLAME_HEIGHT_M, z]);
        flame.frame = Math.floor(this.#seconds * FRAMES_PER_SECOND);
      }
      item.burnsFor = (item.burnsFor ?? 0) - minutes;
      if (!pile.items.includes(item)) this.#putOut(lying);
      else if (item.burnsFor <= 0) this.#burnOut(lying);
    }
  }

  /** Relights what was saved as burning, once the place has its piles. */
  #enter(stage: FightStage | null): void {
    this.#leave();
    this.#stage = stage;
    this.#burnedUntil = this.world.clock.ownMinutes;
    void this.fights.peopled.then(() => {
      if (!stage || this.#stage !== stage || stage.life.over) return;
      for (const pile of stage.piles.ofOwner(DROPPED))
        for (const item of pile.items)
          if (item.alight && !this.#lying.some((lying) => lying.item === item))
            this.#kindle(stage, pile, item);
    });
  }

  #leave(): void {
    for (const { light, flame } of this.#lying) {
      light.release();
      flame?.release();
    }
    this.#lying = [];
  }

  end(): void {
    this.#leave();
  }
}
