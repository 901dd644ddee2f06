/** The watch and the court: who was seen, who is stopped, and what is said and done about it. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { LOCATION, type LocationType } from '../../core/codes/places';
import {
  banishedFor,
  believedChance,
  buyPardon,
  CRIMES,
  charge,
  hearCourt,
  isWanted,
  legalWord,
  pardonPrice,
  sentenceFor,
  settle,
  standingIn,
  type Verdict,
} from '../../rules/law/law';
import { racialSuppressCrime } from '../../rules/magic/lycanthropy';
import { pay } from '../../rules/shops/services';
import { t } from '../../text/textManager';
import type { LawLine } from '../../ui/character/characterSheet';
import { hudText, messageBox } from '../../ui/notify';
import { anyWindowOpen } from '../../ui/parts/windowStack';
import type { PlayerLife } from '../character/playerLife';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

const SETTLEMENTS: readonly LocationType[] = [LOCATION.City, LOCATION.Hamlet, LOCATION.Village];
/** Real seconds in a street until somebody in uniform looks twice. */
const NOTICED_AFTER = 8;
/** The watch gives up for this long after it was shaken off. */
const LOST_FOR = 45;
const HUNTERS = 2;
/** Seconds between two looks down the street. */
const LOOK_EVERY = 1;

export class Law {
  #noticed = 0;
  #sinceLook = 0;
  /** Guards whom the player has struck: one blow or ten are one crime. */
  readonly #struck = new Set<string>();
  #busy = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly life: PlayerLife,
  ) {
    const { hooks } = world;
    hooks.crime = (crime, region = this.#region) => this.#charge(crime, region);
    this.#undo = [
      hooks.foeStruck.on((fighter) => {
        const foe = fights.stage?.foes.find(({ ai }) => ai === fighter);
        // Whoever came to help, and not to arrest.
        if (!foe?.key.startsWith('watch') || !fighter.ourSide || this.#struck.has(foe.key)) return;
        this.#struck.add(foe.key);
        this.#charge('Assault', this.#region);
      }),
      hooks.foeDied.on(({ key }, byPlayer) => {
        if (byPlayer && key.startsWith('watch')) this.#charge('Murder', this.#region);
      }),
      world.played.on((seconds) => this.#patrol(seconds)),
    ];
  }

  get #region(): number {
    const { x, y } = this.world.streamer.current;
    return this.world.data.maps.getRegionIndex(x, y) ?? -1;
  }

  #regionName(region: number): string {
    return this.world.data.maps.getRegion(region)?.name ?? t('pause.law.region', { i: region });
  }

  #charge(crime: string, region: number): void {
    const { player } = this.world;
    if (racialSuppressCrime(player) || !charge(player, region, crime)) return;
    const name = CRIMES.find((row) => row.crime === crime)?.name ?? crime;
    hudText(t('law.seen', { crime: name }));
  }

  #patrol(passed: number): void {
    this.#sinceLook += passed;
    if (this.#sinceLook < LOOK_EVERY) return;
    const seconds = this.#sinceLook;
    this.#sinceLook = 0;
    const { world, fights } = this;
    const type = world.townHere()?.plan.location.mapTableData.locationType;
    const inStreet = world.controller.mode === 'exterior' && type !== undefined && SETTLEMENTS.includes(type);
    if (!inStreet || this.#busy || !isWanted(world.player, this.#region, world.clock.minutes)) {
      this.#noticed = Math.min(this.#noticed, 0);
      return;
    }
    this.#noticed += seconds;
    if (this.#noticed < NOTICED_AFTER || fights.enemiesNearby || anyWindowOpen()) return;
    this.#noticed = -LOST_FOR;
    this.#busy = true;
    void this.#stop().finally(() => {
      this.#busy = false;
    });
  }

  /** "Halt!" */
  async #stop(): Promise<void> {
    const { player, clock } = this.world;
    const region = this.#region;
    const title = t('law.halt');
    if (standingIn(player, region).charges.length > 0) {
      const known = { crimes: this.#chargesIn(region), region: this.#regionName(region) };
      const buttons = [t('law.come'), t('law.resist')];
      if ((await messageBox(t('law.wanted', known), { title, buttons })) === 0) await this.#court(region);
      else this.#resist(region);
      return;
    }
    const gold = pardonPrice(player);
    const days = banishedFor(player, region, clock.minutes);
    const text = t('law.banished', { region: this.#regionName(region), days });
    const buttons = [
      ...(player.gold >= gold ? [t('law.pardon', { gold })] : []),
      t('law.leave'),
      t('law.resist'),
    ];
    const answer = buttons[await messageBox(text, { title, buttons })];
    if (answer === t('law.resist')) this.#resist(region);
    else if (answer !== t('law.leave')) buyPardon(player, region, clock.minutes);
  }

  /** For the character sheet: what each region's law thinks, the present one first. */
  lines(): readonly LawLine[] {
    const { player, clock } = this.world;
    const here = this.#region;
    const known = Object.keys(player.legal ?? {}).map(Number);
    return [here, ...known.filter((region) => region !== here)].map((region) => {
      const { reputation, charges } = standingIn(player, region);
      const days = banishedFor(player, region, clock.minutes);
      const notes = [
        ...(charges.length > 0 ? [t('pause.law.known', { gold: sentenceFor(player, region).gold })] : []),
        ...(days > 0 ? [t('pause.law.banishedDays', { days, gold: pardonPrice(player) })] : []),
      ];
      return { region: this.#regionName(region), word: t(`law.word.${legalWord(reputation)}`), notes };
    });
  }

  #chargesIn(region: number): string {
    const { charges } = standingIn(this.world.player, region);
    return [...new Set(charges)]
      .map((crime) => CRIMES.find((row) => row.crime === crime)?.name ?? crime)
      .join(', ');
  }

  #resist(region: number): void {
    this.#charge('Resisting', region);
    void this.fights.hunt(HUNTERS);
  }

  async #court(region: number): Promise<void> {
    const { player, clock } = this.world;
    const { gold, days } = sentenceFor(player, region);
    const told = { region: this.#regionName(region), crimes: this.#chargesIn(region), gold, days };
    const chance = believedChance(player, region);
    const buttons = [t('law.guilty'), t('law.notGuilty', { chance })];
    const title = t('law.court');
    const plea =
      (await messageBox(t('law.charges', told), { title, buttons })) === 0 ? 'guilty' : 'notGuilty';
    const verdict = hearCourt(player, region, plea, clock.minutes, Math.random);
    if (verdict.kind === 'free') {
      await messageBox(t('law.free'), { title });
      return;
    }
    await this.#serve(verdict);
    settle(player, region, verdict, clock.minutes);
    if (!verdict.banished) return;
    const gone = { region: this.#regionName(region), days: banishedFor(player, region, clock.minutes) };
    await messageBox(t('law.banished', gone), { title });
  }

  async #serve({ gold, days }: Verdict): Promise<void> {
    const { player, clock } = this.world;
    const title = t('law.court');
    const inCell = t('law.cell', { days });
    const inPit = t('law.pit', { days });
    const buttons = [...(player.gold >= gold ? [t('law.pay', { gold })] : []), inCell, inPit];
    const answer = buttons[await messageBox(t('law.sentence', { gold, days }), { title, buttons })];
    if (answer === inPit && (await this.world.hooks.sendToPit(days))) return;
    if (answer !== inCell && answer !== inPit && pay(player, gold)) return;
    clock.advance(days * MINUTES_PER_DAY);
    // Bread, water, and a bench to sleep on.
    this.life.catchUp({ atInns: true });
    hudText(t('law.released', { days }));
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
