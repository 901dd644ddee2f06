/**
 * Journeys of a party. The leader chooses the destination, members nearby are asked, and all set out together, each
 * at their own cost. Any member can also travel to another one.
 */

import type { Body } from '../../../rules/online/messages';
import { journeyText } from '../../../rules/travel/journey';
import { t } from '../../../text/textManager';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import { hudText, messageBox } from '../../../ui/notify';
import type { Offers } from '../../../ui/online/offers';
import { partyTravelConfirmLines } from '../../../ui/online/partyJourney';
import { planFromHere } from '../../travel/journeyTime';
import type { PlayerMaps } from '../../travel/playerMaps';
import type { WorldRuntime } from '../../worldRuntime';
import { type Mates, pixelOfSpot } from './mates';
import type { Party } from './party';

/** Metres around the leader in which members are asked. */
const GATHER_RANGE_M = 60;
/** Milliseconds to wait for answers. */
const ANSWER_TIMEOUT_MS = 20_000;

interface Call {
  readonly to: MapPlace;
  /** Members who have not answered yet. */
  readonly waitsFor: Set<string>;
  readonly setOut: (go: boolean) => void;
}

export class Journeys {
  #called: Call | null = null;
  /** The destination, if the player has agreed to come along. */
  #along: MapPlace | null = null;
  #offered: MapPlace | null = null;
  readonly #undo: readonly (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly party: Party,
    private readonly mates: Mates,
    private readonly maps: PlayerMaps,
    private readonly offers: Offers,
  ) {
    const { line } = party;
    this.#undo = [
      line.on('journeyAnswered', (from) => this.#hearAnswer(from)),
      line.on('journeyCalled', (from, call) => {
        if (from === party.state?.leader) this.#hearCall(from, call);
      }),
      line.on('journeyBegins', (from, goes) => {
        if (from !== party.state?.leader) return;
        if (goes) this.#follow();
        else this.#forget();
      }),
    ];
  }

  // --- The leader

  /** Asks the members nearby. Resolves with true when it is time to set out. */
  call(to: MapPlace): Promise<boolean> {
    const { party, mates, world } = this;
    if (!party.leads || this.#called) return Promise.resolve(this.#called === null);
    const here = mates.around(GATHER_RANGE_M);
    const { name, pixel } = to;
    if (here.length === 0) return Promise.resolve(true);
    if (!party.line.send('journeyCalled', { name, pixel })) return this.#askToGoAlone();
    hudText(t('journey.called', { place: name, n: here.length }));
    return new Promise((resolve) => {
      const timer = setTimeout(() => this.#called?.setOut(true), ANSWER_TIMEOUT_MS);
      const setOut = (go: boolean) => {
        clearTimeout(timer);
        this.#called = null;
        // If the leader was drawn into a fight meanwhile, the journey is cancelled for the others.
        const isHeard = party.line.send('journeyBegins', go && !world.combat.inBattle());
        resolve(go && (isHeard || this.#askToGoAlone()));
      };
      this.#called = { to, waitsFor: new Set(here), setOut };
    });
  }

  /** The members cannot be reached: asks whether to go without them. */
  async #askToGoAlone(): Promise<boolean> {
    const buttons = [t('travel.go'), t('keys.cancel')];
    return (await messageBox(t('journey.unheard'), { buttons })) === 0;
  }

  #hearAnswer(from: string): void {
    const call = this.#called;
    if (call?.waitsFor.delete(from) && call.waitsFor.size === 0) call.setOut(true);
  }

  // --- The others

  #hearCall(from: string, { name, pixel }: Body<'journeyCalled'>): void {
    if (!this.mates.around(GATHER_RANGE_M).includes(from)) return;
    const to: MapPlace = { name, region: '', kind: 'spots', rank: 0, pixel };
    if (this.world.data.maps.getRegionIndex(pixel.x, pixel.y) === null) return;
    this.#offered = to;
    this.#along = null;
    const lines = partyTravelConfirmLines({ name }, '', this.#sum(to), this.#isIll);
    this.offers.make({
      key: 'journey',
      text: [t('journey.calls', { name: this.party.nameOf(from) }), ...lines].join(' '),
      lapsesAfterMs: ANSWER_TIMEOUT_MS,
      answer: (agrees) => this.#answer(agrees === true),
    });
  }

  #answer(agrees: boolean): void {
    this.#along = agrees ? this.#offered : null;
    this.#offered = null;
    this.party.line.send('journeyAnswered', {});
    if (agrees) hudText(t('journey.comes'));
  }

  #follow(): void {
    const to = this.#along;
    this.#forget();
    if (to) void this.maps.travelTo(to);
  }

  #forget(): void {
    this.#along = null;
    this.#offered = null;
    this.offers.withdraw('journey');
  }

  // --- To another member

  #sum({ pixel }: MapPlace): string {
    return journeyText(planFromHere(this.world, pixel));
  }

  get #isIll(): boolean {
    return this.world.player.activeEffects.some(
      ({ kind, source }) => kind === 'disease' || source.startsWith('poison:'),
    );
  }

  /** Travels to a member. Returns null, or the reason why it is not possible. */
  async travelToMate(id: string): Promise<string | null> {
    const name = this.party.nameOf(id);
    const news = this.mates.newsOf(id);
    const pixel = news && pixelOfSpot(news);
    if (!pixel) return t('journey.nowhere', { name });
    if (!this.maps.mayTravel()) return null;
    const to: MapPlace = {
      name: news.place || name,
      region: '',
      kind: 'spots',
      rank: 0,
      pixel,
    };
    const { inside, place } = news;
    const lines = partyTravelConfirmLines({ name, inside, loc: place }, place, this.#sum(to), this.#isIll);
    const buttons = [t('travel.go'), t('keys.cancel')];
    if ((await messageBox(lines, { buttons })) === 0) await this.maps.travelTo(to);
    return null;
  }

  // --- The chat command

  /** Carries out `/journey`. Returns a text for the player, or null. */
  command(argument: string): string | null {
    const { party } = this;
    if (!party.state) return t('chat.noParty');
    if (argument === 'leader' && !party.leads) {
      void this.travelToMate(party.state.leader).then((why) => why !== null && hudText(why));
      return null;
    }
    if (party.leads) {
      if (!this.#called) return t('journey.choose');
      this.#called.setOut(false);
      hudText(t('journey.calledOff'));
      return t('journey.calledOff');
    }
    if (!this.#offered) return t(this.#along ? 'journey.comes' : 'journey.none');
    this.offers.withdraw('journey');
    this.#answer(true);
    return null;
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#called?.setOut(false);
  }
}
