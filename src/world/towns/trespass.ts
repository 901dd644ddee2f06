/**
 * What the people of a building do when the player has broken in. Those who see the player, or wake, call the watch,
 * which waits at the door. Nobody there trades or talks with a burglar.
 */

import * as v from 'valibot';
import { savedForm, section } from '../../core/saveSection';
import { flag, text } from '../../core/schema';
import { FLOOR_HEIGHT_M } from '../../scenes/furniture';
import type { Scene, StandingPerson } from '../../scenes/scene';
import { t, tAny } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import { hasSight } from './onlookers';

const CHECK_INTERVAL_S = 0.5;
/** Metres at which people see the player in the light, and at which steps wake a sleeper. */
const [SEE_M, WAKE_M] = [9, 3.5];
/** Seconds for which a sleeper stirs before they wake. */
const STIR_S = 3;

const SAVED = savedForm('trespass', { house: v.nullable(text(60)), isAlarmed: flag() });

export class Trespass {
  /** Key of the scene that the player has broken into. */
  #house: string | null = null;
  /** The same, until the player is inside. */
  #opened: string | null = null;
  /** The watch has been called. */
  #isAlarmed = false;
  #untilCheck = 0;
  /** Seconds for which a sleeper has heard the player, less half of the quiet time since. */
  #stirred = 0;
  #isWarned = false;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: Uses<
      'body' | 'controller' | 'events' | 'personName' | 'played' | 'peopleOf' | 'talk'
    >,
    private readonly fights: Pick<Fights, 'player'>,
  ) {
    const { controller, events, played, talk } = world;
    talk.begins.answer('trespass', (person) => this.#speakTo(person));
    talk.greeting.answer('trespass', ({ wake }) => (wake ? tAny('talk.greet.woken', Math.random) : null));
    this.#undo = [
      events.brokeIn.on(({ location, key }) => {
        this.#opened = `in:${location.mapTableData.mapId}:${key}`;
      }),
      controller.entered.on((scene) => this.#enter(scene)),
      controller.left.on(({ mode }) => {
        if (mode !== 'exterior') this.#house = null;
      }),
      played.on((seconds) => this.#update(seconds)),
    ];
  }

  #enter({ mode }: Scene): void {
    // A loaded game enters the street first, and then the house that the save names.
    if (mode === 'exterior') return;
    const key = mode === 'interior' ? (this.world.controller.inner?.plan.key ?? null) : null;
    const isSame = key !== null && key === this.#house && this.#opened === null;
    if (!isSame) {
      this.#house = key !== null && key === this.#opened ? key : null;
      this.#isAlarmed = false;
    }
    this.#opened = null;
    this.#stirred = 0;
    this.#isWarned = false;
  }

  /** People of the house. Those whom a quest has placed there wait for the player. */
  #people(): readonly StandingPerson[] {
    const { controller, peopleOf } = this.world;
    const { inner } = controller;
    return [...(inner?.people ?? [])].filter(
      ({ who, isOfStory }) =>
        who !== undefined && !isOfStory && peopleOf(inner!.location).waitsIn(who) === null,
    );
  }

  /** True if the person refuses to talk. Others are woken by it. */
  #speakTo(person: StandingPerson): true | null {
    if (this.#house === null || !this.#people().includes(person)) {
      person.wake?.();
      return null;
    }
    if (this.#isAlarmed) hudText(tAny('trespass.silent', Math.random));
    else this.#callWatch(person);
    return true;
  }

  #update(seconds: number): void {
    this.#untilCheck -= seconds;
    if (this.#untilCheck > 0) return;
    this.#untilCheck = CHECK_INTERVAL_S;
    if (this.#house === null) return;
    if (this.#isAlarmed) {
      // A loaded game puts them back to bed.
      this.#wakeEverybody();
      return;
    }
    const { body, controller } = this.world;
    const { seen, heard } = this.fights.player;
    const { collider } = controller.scene.stage;
    let isHeard = false;
    for (const person of this.#people()) {
      const [x, y, z] = person.position;
      const away = Math.hypot(x - body.pos[0], z - body.pos[2]);
      // People on another floor neither see nor hear the player.
      if (Math.abs(y - body.pos[1]) > FLOOR_HEIGHT_M) continue;
      if (!person.wake) {
        if (away > SEE_M * seen || !hasSight(collider, body.eye, person.position)) continue;
        this.#callWatch(person);
        return;
      }
      if (away > WAKE_M * heard) continue;
      isHeard = true;
      if (!this.#isWarned) hudText(t('trespass.stirs', { name: this.world.personName(person) }));
      this.#isWarned = true;
      this.#stirred += CHECK_INTERVAL_S;
      if (this.#stirred < STIR_S) break;
      this.#callWatch(person);
      return;
    }
    if (!isHeard) this.#stirred = Math.max(0, this.#stirred - CHECK_INTERVAL_S / 2);
  }

  #callWatch(by: StandingPerson): void {
    this.#isAlarmed = true;
    const key = by.wake ? 'trespass.woken' : 'trespass.seen';
    hudText(tAny(key, Math.random, { name: this.world.personName(by) }));
    this.#wakeEverybody();
    this.world.events.crime.emit('BreakingAndEntering');
    this.world.events.watchCalled.emit();
  }

  #wakeEverybody(): void {
    for (const { wake } of this.#people()) wake?.();
  }

  readonly section = section(SAVED, {
    write: () => ({ house: this.#house, isAlarmed: this.#isAlarmed }),
    load: ({ house, isAlarmed }) => {
      this.#house = house;
      this.#isAlarmed = isAlarmed;
    },
    // The guards still wait outside.
    loaded: () => {
      if (this.#house !== null && this.#isAlarmed) this.world.events.watchCalled.emit();
    },
  });

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
