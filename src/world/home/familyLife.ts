/**
 * Events in the player's family: a spouse moves in or out, children grow up, members die, and an adult heir
 * can continue the game.
 */

import { MINUTES_PER_DAY } from '../../core/clock';
import { recordOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { ISLANDS } from '../../land/places/placeNames';
import { growUp, readyToLeave, traitOf } from '../../life/family/children';
import { divorce, type FamilyMember, memberOf, PLAYER_ID } from '../../life/family/family';
import { memberName } from '../../life/family/familyTalk';
import { familyOfHeir, heirOf, heirsOf } from '../../life/family/heir';
import { parentOf } from '../../life/towns/parents';
import { questsOfHeir } from '../../quests/machine/questSaves';
import { writeCharacter } from '../../rules/character/savedCharacter';
import { loadItems } from '../../rules/items/readItem';
import { accountOf, type BankAccount, settleEstate } from '../../rules/property/accounts';
import type { HomeRecord } from '../../rules/property/homes';
import type { StandingPerson } from '../../scenes/scene';
import { saveGame } from '../../systems/saves/saveGame';
import { saveSections } from '../../systems/saves/saveSections';
import { screenshotTaken } from '../../systems/saves/thumbnail';
import type { Heir } from '../../systems/worldStart';
import { locationNameText, t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { hudText, messageBox } from '../../ui/notify';
import { yesNo } from '../../ui/parts/messageBox';
import type { TalkTopic } from '../../ui/talk/useTalk';
import { inheritedScenes } from '../fights/foeMemory';
import { beforeTown } from '../landings';
import type { Holdings } from '../towns/holdings';
import { type Household, homeTown, oldHomeOf, residentOf } from '../towns/household';
import { inheritedTownspeople } from '../towns/livingTowns';
import type { Uses } from '../uses';
import { summaryOf } from '../worldSaves';

/**
 * Save sections that an heir takes over: the world, the family and its property. Quests, debts and enemies
 * are not inherited.
 */
const INHERITED = [
  'clock',
  'weather',
  'townspeople',
  'towns',
  'family',
  'holdings',
  'furnishing',
  'transport',
  'cardTables',
  'boats',
  'maps',
  'seaChart',
  'sunken',
  'knownPlaces',
  'wildPlaces',
  'worldVariants',
  'voyage',
  'hints',
  'place',
] as const;

/** Gold that an heir carries. The rest lies in the bank, as it may be too heavy to walk with. */
const CARRIED_GOLD = 500;

/** The heir's property. What is left of `gold` after the parent's loans lies in the bank of a region. */
function inheritedHoldings(
  saved: Json | undefined,
  parents: readonly BankAccount[],
  region: number,
  gold: number,
): Json {
  const accounts = structuredClone([...parents]);
  const left = settleEstate(accounts, gold);
  accountOf(accounts, region).accountGold += left;
  return JSON.parse(JSON.stringify({ ...recordOf(saved), accounts })) as Json;
}

export class FamilyLife {
  #day = 0;
  /** Id of the spouse whom the player has asked once to part; the second time it happens. */
  #warned = '';
  readonly end: () => void;

  constructor(
    private readonly world: Uses<
      'clock' | 'data' | 'homes' | 'living' | 'placeName' | 'played' | 'player' | 'streamer' | 'talk'
    >,
    private readonly household: Household,
    private readonly holdings: Holdings,
    /** Continues with the save in this slot. */
    private readonly goOn: (slot: number) => void,
  ) {
    world.talk.topics.answer('family', (person) => this.#topics(person));
    const stops = [world.played.on(() => this.#passDays()), holdings.gone.on((home) => this.#moveOut(home))];
    this.end = () => {
      for (const stop of stops) stop();
    };
  }

  /** The heir who can continue the game of a dead player. */
  nextOfKin(): Heir | null {
    const { today } = this.household;
    const [heir] = saveGame.running && !saveGame.usesExternalStore ? this.#heirs : [];
    return heir
      ? { name: memberName(heir), rise: () => this.#createHeirSave(heir, today, this.#placeBeforeHome(heir)) }
      : null;
  }

  #passDays(): void {
    const { household } = this;
    const { today, family } = household;
    if (today === this.#day) return;
    this.#day = today;
    for (const member of family.members) {
      if (member.died !== undefined || member.kind === 'player' || !household.isDead(member.id)) continue;
      member.died = today;
      if (member.partner === PLAYER_ID) this.world.living.forgetWedding();
      hudText(t('family.died', { name: member.given }));
    }
    for (const grown of growUp(family, today)) {
      hudText(t('family.grown', { name: grown.given }));
      // Replaces the child who lives in the town.
      for (const resident of grown.home ? residentOf(grown, grown.home.town) : [])
        this.world.living.join(grown.home!.town, resident);
    }
    for (const child of readyToLeave(family, today)) this.#settle(child);
    const [house] = this.holdings.homes;
    const homeless = family.members.filter(
      ({ home, kind, died }) => home === null && kind !== 'player' && died === undefined,
    );
    if (house) this.#moveTo({ town: house.mapId, door: house.buildingKey }, true, homeless);
  }

  /** A grown child takes a room and work in their town. Waits until the player is in it. */
  #settle(child: FamilyMember): void {
    const { living, data } = this.world;
    const { home } = child;
    const place = home && living.placeFor(home.town, traitOf(child, 1000) / 1000);
    if (!home || !place) return;
    child.visits = home;
    child.home = { town: home.town, door: place.home };
    child.work = { town: home.town, building: place.work };
    for (const resident of residentOf(child, home.town)) living.join(home.town, resident);
    hudText(t('family.settled', { name: child.given, place: homeTown(data, home) }));
  }

  // --- Moving in and parting

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const { household, holdings } = this;
    const key = household.keyOf(person);
    const member = key === null ? null : memberOf(household.family, key);
    if (member?.kind !== 'resident' || household.family.bond?.with !== key) return [];
    const { who, scene } = person;
    const town = scene.location?.mapTableData.mapId ?? 0;
    // A quest giver who moved house could not be told how it went.
    const isBusy = who !== undefined && this.world.living.awaitsPlayer(town, who);
    return [
      ...(isBusy ? [] : holdings.homes)
        .filter(({ mapId, buildingKey }) => member.home?.town !== mapId || member.home.door !== buildingKey)
        .map(({ mapId, buildingKey, location }) => {
          const place = locationNameText(mapId, location);
          return {
            label: t('family.topic.moveIn', { place }),
            answer: () => {
              this.#moveTo({ town: mapId, door: buildingKey }, true);
              return t('family.movesIn', { place });
            },
          };
        }),
      { label: t('family.topic.part'), answer: () => this.#separate(member) },
    ];
  }

  /**
   * Moves members to a home, from the next hour on. With `movedIn`, a spouse's old home stays reserved for
   * them.
   */
  #moveTo(home: FamilyMember['home'], movedIn: boolean, members = this.household.family.members): void {
    const { living } = this.world;
    for (const member of members) {
      // Also those who died today. In another town they would be alive again.
      if (member.kind === 'player' || this.household.isDead(member.id)) continue;
      if (member.visits !== undefined) {
        // They keep their own room.
        member.visits = home;
        for (const resident of member.home ? residentOf(member, member.home.town) : [])
          living.join(member.home!.town, resident);
        continue;
      }
      if (member.home)
        for (const { id } of residentOf(member, member.home.town)) living.moveAway(member.home.town, id);
      const [town, name] = member.id.split('/');
      if (name !== undefined) {
        member.movedIn = movedIn;
        living.moveAway(Number(town), name, movedIn);
      }
      member.home = home;
      if (home) for (const resident of residentOf(member, home.town)) living.join(home.town, resident);
    }
  }

  /**
   * When a house is sold, its residents move to another house of the player's, or back to the spouse's old
   * home. Children without either wait for the player's next house.
   */
  #moveOut({ mapId, buildingKey }: HomeRecord): void {
    const { family } = this.household;
    const livesThere = ({ home }: FamilyMember) => home?.town === mapId && home.door === buildingKey;
    if (!family.members.some(livesThere)) return;
    const [other] = this.holdings.homes;
    const spouse = family.members.find(
      ({ id, partner }) => partner === PLAYER_ID && !this.household.isDead(id),
    );
    if (other) this.#moveTo({ town: other.mapId, door: other.buildingKey }, true);
    else this.#moveTo(oldHomeOf(spouse?.id ?? ''), false);
  }

  #separate(spouse: FamilyMember): string {
    if (this.#warned !== spouse.id) {
      this.#warned = spouse.id;
      return t('family.part.sure');
    }
    const [town, name] = spouse.id.split('/');
    if (spouse.movedIn && name !== undefined && spouse.home) {
      for (const { id } of residentOf(spouse, spouse.home.town))
        this.world.living.moveAway(spouse.home.town, id);
      this.world.living.moveAway(Number(town), name, false);
    }
    divorce(this.household.family);
    this.world.living.forgetWedding();
    return t('family.part.done');
  }

  // --- Heirs

  /** Without those who died today, of whose death the family has not heard yet. */
  get #heirs(): readonly FamilyMember[] {
    const { household } = this;
    return heirsOf(household.family).filter(({ id }) => !household.isDead(id));
  }

  /** Entries of the family's page: the adults who can take over. */
  heirs(): readonly Holding[] {
    return this.#heirs.map((heir) => ({
      label: t('family.heir', { name: memberName(heir) }),
      note: t('family.heirNote'),
      act: () => void this.#ask(heir),
    }));
  }

  /**
   * Save sections that let an heir start before their home town: the place where the parent died may be dangerous, or a
   * ship at sea, to which loading would bring them back.
   */
  #placeBeforeHome({ home }: FamilyMember): Record<string, Json> {
    if (!home) return {};
    const { data } = this.world;
    const { pixel, outside, yaw } = beforeTown(data, data.maps.pixelOf(home.town));
    const boats = recordOf(saveSections.write(['boats'])['boats']);
    return {
      place: { pixel: { ...pixel }, outside, yaw, pitch: 0, inside: null },
      boats: { ...boats, aboard: null } as Json,
    };
  }

  async #ask(heir: FamilyMember): Promise<void> {
    const name = memberName(heir);
    if (saveGame.usesExternalStore || !saveGame.running) {
      hudText(t('family.heirNotHere'));
      return;
    }
    const answer = await messageBox(t('family.heirSure', { name }), { buttons: yesNo(), destroys: true });
    if (answer === 0) await this.#startAsHeir(heir);
  }

  /** Saves the current character in a new slot before the heir's game begins. */
  async #startAsHeir(heir: FamilyMember): Promise<void> {
    const kept = saveGame.save('new');
    if (!kept.ok) {
      hudText(t(kept.reason));
      return;
    }
    await screenshotTaken();
    this.#createHeirSave(heir, null);
  }

  /**
   * Starts the heir's game in a new save slot. `died` is the day of the player's death, and `changes`
   * replaces sections of the old save. Returns false if there is no room for a save.
   */
  #createHeirSave(heir: FamilyMember, died: number | null, changes: Record<string, Json> = {}): boolean {
    const { world } = this;
    const { slots } = saveGame;
    // A court may still hold what the player carried when they were sentenced.
    const { term } = recordOf(saveSections.write(['arena'])['arena']);
    const items = [...world.player.items, ...loadItems(recordOf(term)['held'])];
    const character = heirOf({ ...world.player, items }, heir);
    const sections: Record<string, Json> = { ...saveSections.write(INHERITED) };
    const banked = Math.max(0, character.gold - CARRIED_GOLD);
    character.gold -= banked;
    sections['character'] = writeCharacter(character);
    sections['townspeople'] = inheritedTownspeople(
      sections['townspeople'],
      // People speak of a parent, not of a brother or sister.
      heir.parent === PLAYER_ID
        ? parentOf(
            world.player,
            heir.home?.town ?? -1,
            Math.floor(world.clock.worldMinutes / MINUTES_PER_DAY),
          )
        : null,
    );
    const { x, y } = heir.home ? world.data.maps.pixelOf(heir.home.town) : world.streamer.current;
    // The islands have banks of their own. At sea there is none.
    const region = world.data.maps.getRegionIndex(x, y) ?? (heir.home ? ISLANDS : 0);
    sections['holdings'] = inheritedHoldings(sections['holdings'], this.holdings.accounts, region, banked);
    const family = { ...familyOfHeir(this.household.family, heir, died), day: this.#day };
    sections['family'] = JSON.parse(JSON.stringify(family)) as Json;
    // The heir has not had the parent's last lesson, and need not rest from it.
    sections['towns'] = { ...recordOf(sections['towns']), lastLesson: null } as Json;
    // The Stores, the Materials Bag and paid orders are property; what the parent has learnt is not.
    const { goods, commissions } = recordOf(saveSections.write(['work'])['work']);
    sections['work'] = { goods, commissions } as Json;
    sections['quest'] = questsOfHeir(saveSections.write(['quest'])['quest']);
    // Things that lie somewhere are saved with the foes of a scene.
    sections['foes'] = inheritedScenes(saveSections.write(['foes'])['foes'], (scene) =>
      world.homes.keepsScene(scene),
    );
    const slot = slots.freeSlot();
    const summary = {
      ...summaryOf(character),
      place: (changes['place'] && homeTown(world.data, heir.home)) || world.placeName(),
      minutes: world.clock.ownMinutes,
      played: 0,
    };
    try {
      slots.write(slot, summary, { ...sections, ...changes });
    } catch (error) {
      console.error('[save] an heir has no room to begin:', error);
      void messageBox(t('menu.save.failed'));
      return false;
    }
    this.goOn(slot);
    return true;
  }
}
