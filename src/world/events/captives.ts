/** People in the cages of giants. They call for help, and are freed when the camp is cleared. */

import { DECOR_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import { type Band, type Captives, captivesOf } from '../../life/roads/hideouts';
import type { BillboardBatch } from '../../render/types';
import { changeSocialReputation } from '../../rules/guilds/factions';
import { WILD_KEY, type WildStage } from '../../scenes/exterior/wildStage';
import { USE_REACH } from '../../scenes/things';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';
import { captiveNames } from './bandFolk';
import type { HideoutCamps } from './hideoutCamps';

/** Size of a cage in metres, and the records of its sprites. */
const CAGE = { w: 0.84, h: 2.18, empty: 48, captive: 55, bones: 56 } as const;
/** Metres between the cages, and from the middle of the camp to them. */
const CAGE_SPACING = 2.2;
const CAGE_DISTANCE = 5;
/**
 * Seconds of played time between two checks of the loaded camps.
 */
const CHECK_INTERVAL_S = 1;
/**
 * Metres within which cages are put up. Going farther away does not remove them; that happens when
 * the camp is no longer loaded and whole.
 */
const SIGHT_DISTANCE = 90;
const HEARING_DISTANCE = 35;
/** Gold per freed person, and the change of reputation. */
const THANKS = { gold: 45, reputation: 3 } as const;

/**
 * What stands at one site. The batch is replaced when the captives are freed, and the list of
 * people is empty for dead or freed captives.
 */
interface Cages {
  readonly captives: Captives;
  batch: BillboardBatch;
  /** Remove the living captives from the things that the player can use. */
  readonly people: (() => void)[];
  /**
   * Set once the message was shown, so that it comes once for as long as these cages stand.
   */
  isHeard: boolean;
}

export class CagedPeople {
  /** Keyed by site. */
  readonly #cages = new Map<string, Cages>();
  /**
   * Sites whose textures are still loading. They are not in the map of cages yet, so without this
   * set the next check would start them again.
   */
  readonly #loading = new Set<string>();
  #left = 0;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'clock' | 'controller' | 'departing' | 'played' | 'player' | 'renderer' | 'streamer'
    >,
    private readonly camps: HideoutCamps,
  ) {
    this.#undo = [
      world.played.on((seconds) => this.#update(seconds)),
      world.controller.left.on(() => this.#removeCages()),
      world.departing.on(() => this.#removeCages()),
      camps.cleared.on((band) => this.#freeCaptives(band)),
    ];
  }

  #update(seconds: number): void {
    // This also runs down outside the exterior, so a check that fell due there happens on the
    // first update after the return.
    this.#left -= seconds;
    const { controller, streamer, body } = this.world;
    if (this.#left > 0 || controller.mode !== 'exterior') return;
    this.#left = CHECK_INTERVAL_S;
    // Collects the camps that are still loaded and whole. Cages of other sites are removed after
    // the loop.
    const standing = new Set<string>();
    for (const { wild } of streamer.loaded.values()) {
      if (!wild?.isWhole || !wild.posts[0]) continue;
      standing.add(wild.key);
      const [x, , z] = wild.toScene(wild.posts[0].position);
      const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
      const cages = this.#cages.get(wild.key);
      // The cages were looked up before this call, so a new camp can be heard at the next check at
      // the earliest.
      if (!cages && away < SIGHT_DISTANCE) void this.#addCages(wild);
      if (!cages || cages.isHeard || away > HEARING_DISTANCE) continue;
      cages.isHeard = true;
      const { captives } = cages;
      if (captives.alive) hudText(t('lw.giants.cry', { n: captives.count }));
      else hudText(t('lw.giants.eaten', { names: captiveNames(captives) }));
    }
    // A Map allows the current key to be deleted while its keys are iterated.
    for (const key of this.#cages.keys()) if (!standing.has(key)) this.#remove(key);
  }

  async #addCages(wild: WildStage): Promise<void> {
    const { key } = wild;
    const band = this.camps.bandOfSite(key);
    const captives = band && captivesOf(band, this.world.clock.worldMinutes);
    const post = wild.posts[0];
    // The loading mark is set before the first await, so two calls for one site cannot both pass
    // here.
    if (!captives || !post || this.#loading.has(key) || this.camps.bandKeys.looted.has(band.key)) return;
    this.#loading.add(key);
    const { renderer, controller } = this.world;
    const { stage } = controller.scene;
    const putUp = () => {
      const [x, y, z] = post.position;
      const places = Array.from({ length: captives.count }, (_, place): Vec3 => {
        // The offsets apply in the camp's own coordinates, before toScene. With three captives, z
        // differs from the post by -2.2, 0 and 2.2. If roomNear finds nothing, the wanted place is
        // used.
        const wanted: Vec3 = [x + CAGE_DISTANCE, y, z + (place - 1) * CAGE_SPACING];
        return wild.toScene(wild.roomNear(wanted) ?? wanted);
      });
      const record = captives.alive ? CAGE.captive : CAGE.bones;
      const batch = renderer.createBillboardBatch(DECOR_ARCHIVE, record, CAGE, places);
      // Dead captives give no names, so their cages get bones but nothing to talk to.
      const names = captives.alive ? captiveNames(captives) : [];
      const people = names.map((name, index) =>
        stage.things.add({
          kind: 'thing',
          position: [...places[index]!],
          radius: CAGE.w / 2,
          height: CAGE.h,
          solid: null,
          reach: USE_REACH,
          name: () => name,
          use: () => hudText(t('lw.giants.cry', { n: 1 })),
        }),
      );
      this.#cages.set(key, { captives, batch, people, isHeard: false });
    };
    // The mark is cleared on failure too, so a later check can try again.
    await controller.visit
      .after(stage.art.showArchives([DECOR_ARCHIVE]), putUp)
      .finally(() => this.#loading.delete(key));
  }

  /**
   * Does nothing unless cages with living captives are up at the band's site.
   */
  #freeCaptives({ hideout }: Band): void {
    const cages = this.#cages.get(`${WILD_KEY}${hideout.px},${hideout.py}`);
    if (!cages?.captives.alive) return;
    const { captives, batch, people } = cages;
    // Taking the functions out of the list keeps #remove from calling them a second time.
    for (const remove of people.splice(0)) remove();
    // The empty cages take over the positions of the old batch, so they stand in the same places.
    cages.batch = this.world.renderer.createBillboardBatch(DECOR_ARCHIVE, CAGE.empty, CAGE, batch.positions);
    batch.release();
    // The player may have fought far from the cages, and must not get their call for help later.
    cages.isHeard = true;
    const { player } = this.world;
    // Gold counts per person, reputation once per camp: three captives give 135 gold and 3
    // reputation.
    player.gold += captives.count * THANKS.gold;
    changeSocialReputation(player, 'commoners', THANKS.reputation);
    hudText(t('lw.giants.freed', { names: captiveNames(captives) }));
  }

  #remove(key: string): void {
    const cages = this.#cages.get(key);
    cages?.batch.release();
    for (const remove of cages?.people ?? []) remove();
    this.#cages.delete(key);
  }

  #removeCages(): void {
    for (const key of this.#cages.keys()) this.#remove(key);
  }

  /**
   * Removes the cages and then stops listening to the events.
   */
  end(): void {
    this.#removeCages();
    for (const undo of this.#undo) undo();
  }
}
