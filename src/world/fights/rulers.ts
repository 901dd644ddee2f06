/** People of the region speak of the last ruler of a dungeon whom the player has killed. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { savedForm, section } from '../../core/saveSection';
import { moment, text } from '../../core/schema';
import { nameOfPlace } from '../../land/places/placeNames';
import { RANK } from '../../rules/foes/captains';
import type { Foe } from '../../scenes/foes/foe';
import { tAny } from '../../text/textManager';
import type { Uses } from '../uses';
import type { Fights } from './fights';

/**
 * The limit is inclusive: a ruler killed on day 10 is still talked about on day 40, but not on day
 * 41.
 */
const NEWS_DAYS = 30;

const SAVED = savedForm(
  'rulers',
  v.nullable(v.object({ foe: text(80), place: text(80), region: v.number(), day: moment('worldDays') })),
);

/**
 * Remembers one kill at a time: a later one replaces it, even in another region. The death event
 * fills #last, and both talk answers read it through #toldHere.
 */
export class Rulers {
  #last: v.InferOutput<typeof SAVED.schema> = null;
  readonly end: () => void;

  constructor(
    private readonly world: Uses<'clock' | 'controller' | 'data' | 'events' | 'streamer' | 'talk'>,
    private readonly fights: Pick<Fights, 'foeName'>,
  ) {
    const { events, talk } = world;
    talk.feat.answer('rulers', () => this.#toldHere());
    talk.rumour.answer('rulers', (random) => {
      const feat = this.#toldHere();
      return feat && tAny('talk.ruler', random, feat);
    });
    this.end = events.foeDied.on((foe, byPlayer) => byPlayer && this.#onFoeDied(foe));
  }

  get #today(): number {
    // Whole days, so ages count changes of date: a kill shortly before midnight is one day old
    // shortly after it.
    return Math.floor(this.world.clock.worldMinutes / MINUTES_PER_DAY);
  }

  /**
   * Gives null when the news is too old or the player is now in another region. The record itself
   * is kept, so the talk resumes on returning in time.
   */
  #toldHere() {
    const { data, streamer } = this.world;
    const { x, y } = streamer.current;
    const last = this.#last;
    const isNews = last !== null && this.#today - last.day <= NEWS_DAYS;
    return isNews && last.region === data.maps.getRegionIndex(x, y)
      ? { foe: last.foe, place: last.place }
      : null;
  }

  /**
   * Counts only a foe of captain rank that belongs to the place itself, killed inside a dungeon.
   */
  #onFoeDied({ owner, entity }: Foe): void {
    const { inner } = this.world.controller;
    if (inner?.mode !== 'dungeon' || owner !== 'place' || entity.rank !== RANK.captain) return;
    const { location } = inner;
    this.#last = {
      foe: this.fights.foeName(entity),
      place: nameOfPlace(location),
      region: location.regionIndex,
      day: this.#today,
    };
  }

  readonly section = section(SAVED, {
    write: () => this.#last,
    load: (last) => {
      this.#last = last;
    },
  });
}
