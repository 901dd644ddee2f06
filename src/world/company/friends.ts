/**
 * Friends from towns who join the player. They leave their town, and return when the player sends them home.
 */

import * as v from 'valibot';
import { savedForm, section } from '../../core/saveSection';
import { list } from '../../core/schema';
import type { MutableVec3, Vec3 } from '../../core/units';
import { nameOfPlace } from '../../land/places/placeNames';
import { npcWorkplace } from '../../life/towns/npcWorkplace';
import { personCardText } from '../../life/towns/personCard';
import type { Job, Resident } from '../../life/towns/residents';
import { RESIDENT } from '../../life/towns/savedResident';
import type { StandingPerson } from '../../scenes/scene';
import { t } from '../../text/textManager';
import type { Holding } from '../../ui/character/sheetHost';
import { hudText } from '../../ui/notify';
import type { TalkTopic } from '../../ui/talk/useTalk';
import type { Household } from '../towns/household';
import type { WorldRuntime } from '../worldRuntime';
import { askToPart, type Fellow } from './companion';
import type { Company } from './company';

/**
 * A resident together with their town. Lists of friends are compared by object identity, so a copy
 * of a friend does not count as the same one.
 */
interface Friend {
  /** Map id of the town. */
  readonly town: number;
  readonly res: Resident;
}

/**
 * Checked only when someone is asked to come along, not when a saved list is loaded.
 */
const MAX_FRIENDS = 2;
/** Jobs that can be left. Others are needed at work. */
const FREE_JOBS: readonly Job[] = ['hand', 'guest', 'guildsman'];
/** Text keys for people without a job. */
const OWN_REFUSALS: Readonly<Partial<Record<Job, string>>> = {
  child: 'family.refusal.child',
  elder: 'family.refusal.elder',
};

/** Friends with the player, and those who have died. */
const SAVED = savedForm(
  'friends',
  list(v.object({ town: v.number(), res: RESIDENT, fell: v.exactOptional(v.boolean()) }), 200),
);

/**
 * Keeps who is along and who has died, and passes the living ones to the company. Both lists are
 * replaced, not changed in place. Joining, parting and dying all go through #goWith, which gives
 * the company the whole new list; loading sets the lists first and calls #goWith once the
 * section's loaded step runs.
 */
export class Friends {
  #friends: readonly Friend[] = [];
  #fallen: readonly Friend[] = [];

  constructor(
    private readonly world: WorldRuntime,
    private readonly company: Company,
    private readonly household: Household,
  ) {
    world.talk.topics.answer('friends', (person) => this.#topics(person));
    // The callback reads #friends when it is called, so later joins and partings count. The fallen
    // are not in it; their deaths are reported through recordDeath instead.
    world.living.emigrants.push((town) =>
      this.#friends.filter((friend) => friend.town === town).map(({ res }) => res.id),
    );
    company.lost.on(({ id }) => {
      // The event can concern a fellow who is not one of these friends, and then nothing matches
      // and nothing changes.
      const fallen = this.#friends.find((friend) => idOf(friend) === id);
      if (!fallen) return;
      world.living.recordDeath(fallen.town, fallen.res.id);
      this.#fallen = [...this.#fallen, fallen];
      this.#goWith(this.#friends.filter((friend) => friend !== fallen));
    });
  }

  #topics(person: StandingPerson): readonly TalkTopic[] {
    const { who, scene, position } = person;
    if (!who || !scene.location || who.from || this.household.staysHome(person)) return [];
    if (this.world.living.standing(scene.location, who) !== 'friend') return [];
    const label = t('family.come');
    // Looked up before the job check below, because neither a child nor an elder has a free job
    // and both would otherwise get the general busy answer.
    const ownWords = OWN_REFUSALS[who.job];
    if (ownWords) return [{ label, answer: () => t(ownWords, { name: who.name }) }];
    const town = scene.location.mapTableData.mapId;
    // A quest giver who came along could not be told how it went.
    const isBusy = !FREE_JOBS.includes(who.job) || this.world.living.awaitsPlayer(town, who);
    // Being busy outranks a full company: with two friends along, a resident at work still gives
    // the busy refusal, and a free one gives the one about too many.
    const refusal = isBusy ? 'busy' : this.#friends.length >= MAX_FRIENDS ? 'many' : null;
    if (refusal) return [{ label, answer: () => t(`company.refusal.${refusal}`) }];
    return [{ label, answer: () => this.#takeAlong({ town, res: who }, position), ends: true }];
  }

  /**
   * Returns null because there is no reply to show; the topic that calls it is marked as ending
   * the talk.
   */
  #takeAlong(friend: Friend, from: Vec3): null {
    const { creatures } = this.world.controller.scene.stage;
    this.world.living.moveAway(friend.town, friend.res.id);
    // Compares the resident object itself, not its id. If no creature carries that object, the
    // place of the conversation is used.
    const body = creatures.all.find(({ living }) => living?.res === friend.res);
    // Sleepers get out of bed when spoken to, so use their current position.
    const at = this.world.origin.follow(body?.feet ?? from);
    body?.comesAlong?.();
    this.#goWith([...this.#friends, friend], { friend, at });
    return null;
  }

  #sendHome(friend: Friend): void {
    this.world.living.moveAway(friend.town, friend.res.id, false);
    // Drops the friend by identity, so the caller must pass the object that is in #friends.
    this.#goWith(this.#friends.filter((one) => one !== friend));
    this.#sayWhereToFind(friend);
  }

  /**
   * Tells the player where the friend can be met again: at the building of their workplace if they
   * have one, otherwise just in the town. Says nothing if the map has no place at the town's
   * pixel.
   */
  #sayWhereToFind({ town, res }: Friend): void {
    const { maps } = this.world.data;
    const { x, y } = maps.pixelOf(town);
    const home = maps.placeOn(x, y);
    if (!home) return;
    const { places } = this.world.peopleOf(home);
    // A resident without a home uses the door numbered 0, and a missing door falls back to the
    // point 0, 0.
    const door = places.doors.get(res.home ?? 0) ?? { x: 0, z: 0 };
    const hall = npcWorkplace(res, places, door);
    const said = hall
      ? t('company.findAt', {
          place: t(`world.building.${places.types.get(hall.building) ?? 0}`),
          town: nameOfPlace(home),
        })
      : t('company.findHome', { town: nameOfPlace(home) });
    hudText(t('company.says', { name: res.name, word: said }));
  }

  /**
   * Stores the list and gives the company all of it under the key 'friends'. Only the friend named
   * in newest gets a starting place; those already along, or just loaded, are passed without one.
   */
  #goWith(
    friends: readonly Friend[],
    newest?: { readonly friend: Friend; readonly at: () => MutableVec3 },
  ): void {
    this.#friends = friends;
    this.company.keep(
      'friends',
      friends.map((friend): Fellow => {
        // The resident's fields are spread first so that the id after them replaces the resident's
        // own: '9.1' from town 3 becomes '3/9.1'.
        const { res } = friend;
        return {
          ...res,
          id: idOf(friend),
          ...(newest?.friend === friend ? { beginsAt: newest.at } : {}),
          speak: () => void this.#speak(friend),
        };
      }),
    );
  }

  /**
   * Asks whether the friend should go home and waits for the answer. The list is checked again
   * afterwards, by identity, so an answer about someone who has since left, died or been replaced
   * by a load has no effect.
   */
  async #speak(friend: Friend): Promise<void> {
    const { ownMinutes } = this.world.clock;
    const parts = await askToPart(friend.res.name, t('company.goHome'), ownMinutes);
    // In the shared world, they may have died meanwhile.
    if (parts && this.#friends.includes(friend)) this.#sendHome(friend);
  }

  /** Friends who have died, for the character sheet. */
  fallen(): readonly Holding[] {
    return this.#fallen.map(({ res }) => ({ label: res.name, note: personCardText({ fate: 'died' }) }));
  }

  /**
   * Saves both groups as one list in which only the dead carry fell. With Orla dead and Piers
   * along, it writes Piers plain and then Orla with fell: true.
   */
  readonly section = section(SAVED, {
    write: () => [...this.#friends, ...this.#fallen.map((friend) => ({ ...friend, fell: true }))],
    load: (saved) => {
      // An entry without the mark counts as living. The mark itself is stripped, so it does not
      // linger on the friends in memory.
      const those = (fallen: boolean) =>
        saved.filter(({ fell = false }) => fell === fallen).map(({ town, res }) => ({ town, res }));
      this.#fallen = those(true);
      this.#friends = those(false);
    },
    // Passes on the loaded friends without a newest one, so none of them gets a starting place
    // here.
    loaded: () => this.#goWith(this.#friends),
  });
}

/**
 * The key by which a lost fellow is traced back to a friend. It includes the town, so equal
 * resident ids in two towns stay apart.
 */
const idOf = ({ town, res }: Friend): string => `${town}/${res.id}`;
