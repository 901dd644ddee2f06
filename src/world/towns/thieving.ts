/** What hands do that are not one's own business: locks by night, other people's chests and purses. */

import { SOUND } from '../../core/codes/sounds';
import { seededRandom } from '../../core/random';
import { pickLock } from '../../rules/character/locks';
import { practise } from '../../rules/character/practise';
import { calculatePickpocketingChance, calculateShopliftingChance } from '../../rules/combat/thievery';
import { extraLootCount } from '../../rules/crafts/foragingLaw';
import { itemWeight } from '../../rules/items/weight';
import { rollLoot } from '../../rules/loot/lootTables';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { fillChests } from '../../scenes/foes/populate';
import type { StandingPerson } from '../../scenes/people/standingPeople';
import type { BuildingSite, Scene } from '../../scenes/scene';
import { input } from '../../systems/input/input';
import { modEnabled } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** How one goes about things: F1 to F4, as the keys are at first. */
const MODES = { stealMode: 'steal', grabMode: 'grab', infoMode: 'info', talkMode: 'talk' } as const;
type Mode = (typeof MODES)[keyof typeof MODES];

const HOUSEHOLD = 'household';
/** Days after which a house has new things in its chests. */
const SEASON_DAYS = 30;
/** Metres across which somebody sees what one does with one's hands. */
const SEEN_FROM = 9;
const DOOR_LOCK = 6;
const MINUTES_A_LOCK = 2;
/** The same purse is empty for the rest of the day. */
const PURSE_DAY = 1440;

export class Thieving {
  mode: Mode = 'grab';
  readonly #purses = new Map<number, number>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
  ) {
    const { hooks, controller } = world;
    const { talkTo, closedDoor, openPile } = hooks;
    hooks.touch = (thing) => (this.mode === 'info' ? hudText(thing.name() ?? '') : thing.use());
    hooks.talkTo = (person) => (this.mode === 'steal' ? this.#pickPocket(person) : talkTo(person));
    hooks.closedDoor = (site) => {
      const closed = closedDoor(site);
      return closed === null || this.mode !== 'steal' || hooks.ownsHouse(site) ? closed : this.#breakIn(site);
    };
    hooks.openPile = (pile, changed) => {
      if (pile.owner !== HOUSEHOLD) openPile(pile, changed);
      else if (this.mode !== 'steal') hudText(t('steal.notYours'));
      else this.#rummage(pile, changed, openPile);
    };
    this.#undo = [
      ...(Object.keys(MODES) as (keyof typeof MODES)[]).map((action) =>
        input.onPressed(action, () => {
          this.mode = MODES[action];
          hudText(t(`steal.mode.${this.mode}`));
        }),
      ),
      controller.entered.on((scene) => this.#furnish(scene)),
    ];
  }

  /** Houses have things in their chests, which belong to somebody. */
  #furnish(scene: Scene): void {
    const { inner } = this.world.controller;
    const { stage } = this.fights;
    const { site } = scene;
    if (!inner || !stage || !site || this.world.hooks.ownsHouse(site)) return;
    if (stage.piles.ofOwner(HOUSEHOLD).length > 0) return;
    const { minutes } = this.world.clock;
    const season = Math.floor(minutes / 1440 / SEASON_DAYS);
    const random = seededRandom(site.location.mapTableData.mapId * 31 + site.key * 131 + season * 7919);
    fillChests(stage, inner, site.building.data.quality / 3, random, HOUSEHOLD);
    if (!modEnabled('foraging')) return;
    const fill = { containerType: 'HouseContainers', buildingType: site.building.data.buildingType };
    for (const pile of stage.piles.ofOwner(HOUSEHOLD)) {
      for (let more = extraLootCount(fill, random).count; more > 0; more--)
        pile.items.push(...rollLoot('forage', { level: 1 }, random));
    }
  }

  /** Whether somebody in the room has an eye on the player. */
  #watched(): boolean {
    const { body, controller } = this.world;
    const { things, collider } = controller.scene.stage;
    const { eye } = body;
    return [...things].some(({ kind, position: [x, y, z] }) => {
      if (kind !== 'person') return false;
      const way = [x - eye[0], y + 1.5 - eye[1], z - eye[2]] as const;
      const far = Math.hypot(...way);
      if (far > SEEN_FROM || far < 0.01) return false;
      return collider.raycast(eye, [way[0] / far, way[1] / far, way[2] / far], far) >= far;
    });
  }

  #rummage(pile: ItemPile, changed: () => void, open: typeof this.world.hooks.openPile): void {
    const { player, controller } = this.world;
    const before = new Set(pile.items);
    const quality = controller.scene.site?.building.data.quality ?? 5;
    let caught = false;
    open(pile, () => {
      changed();
      const gone = [...before].filter((item) => !pile.items.includes(item));
      for (const item of gone) before.delete(item);
      if (gone.length === 0 || caught || !this.#watched()) return;
      practise(player, 'Pickpocket');
      const kilograms = gone.reduce((sum, item) => sum + itemWeight(item), 0);
      if (Math.random() * 100 < calculateShopliftingChance(player, quality, kilograms)) return;
      caught = true;
      this.world.hooks.crime('Theft');
    });
  }

  #breakIn(site: BuildingSite): string | null {
    const { world } = this;
    world.clock.advance(MINUTES_A_LOCK);
    const lock = DOOR_LOCK + Math.floor(site.building.data.quality / 3);
    if (!pickLock(world.player, lock)) {
      if (this.#watched()) world.hooks.crime('BreakingAndEntering');
      return t('steal.lockHolds');
    }
    world.playAt(SOUND.LeverPull, world.body.eye, 0.5);
    return null;
  }

  #pickPocket({ nameSeed, factionId }: StandingPerson): void {
    const { player, clock, hooks } = this.world;
    if ((this.#purses.get(nameSeed) ?? -Infinity) > clock.minutes - PURSE_DAY) {
      hudText(t('steal.emptyPurse'));
      return;
    }
    this.#purses.set(nameSeed, clock.minutes);
    practise(player, 'Pickpocket');
    const rich = factionId === 0 ? 1 : 2;
    if (Math.random() * 100 < calculatePickpocketingChance(player, null)) {
      const gold = Math.round((2 + Math.random() * 10 * Math.sqrt(player.level)) * rich);
      player.gold += gold;
      hudText(t('steal.purse', { gold }));
    } else {
      hudText(t('steal.caught'));
      hooks.crime('Pickpocketing');
    }
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
