/** Reports the player's deeds to the service, which answers with their renown. */

import { FOE } from '../../core/codes/foes';
import type { UnknownRecord } from '../../core/loose';
import type { AccountService } from '../../net/account/accountService';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import { reapplyHeldEnchantments } from '../../rules/magic/wornEffects';
import { starsAt } from '../../rules/online/firmamentBook';
import { AURAS } from '../../rules/online/honours';
import { type Deed, NO_DEEDS, reportOf } from '../../rules/online/renown';
import { switches } from '../../rules/switches';
import { labelled, sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import { showNewsCard } from '../../ui/hud/newsCard';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';

/** Seconds between two reports. */
const REPORT_INTERVAL_S = 45;
const HOUR = 3_600_000;

function showRisen(level: number, stars: number): void {
  // `stars` is the number gained, so a rise that brings none gets the plain text.
  const [name, text] = stars > 0 ? ['subStars', 'risenStars'] : ['sub', 'risen'];
  const risen = { level, stars };
  showNewsCard({ name: t(`level.renown.${name}`, risen), text: t(`level.renown.${text}`, risen) });
}

function showHonour(kind: 'title' | 'aura', text: string): void {
  const name = t(`lootBanner.honour.${kind}`);
  showNewsCard({ name, text, line: labelled(name, text) });
}

/**
 * Gathers deeds from world events and sends them in batches when the wait runs out; each good
 * answer sets the level. Call end when the game is over, or its listeners stay attached.
 */
export class Renown {
  /**
   * A copy, since count changes it in place and NO_DEEDS is shared.
   */
  #deeds = { ...NO_DEEDS };
  #wait = REPORT_INTERVAL_S;
  /** 0 until the service has told it. */
  #level = 0;
  /** The hour in which the player was told about the hourly limit. */
  #cappedIn = 0;
  #hasEnded = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'events' | 'playedFrame' | 'player'>,
    private readonly client: RareziSessionClient,
    private readonly service: AccountService,
    private readonly character: string,
  ) {
    const { events } = world;
    this.#undo = [
      events.foeDied.on(({ entity }, byPlayer) => {
        if (!byPlayer) return;
        this.count('felled');
        // A sea serpent counts twice, as a felled foe and as a serpent.
        if (entity.careerIndex === FOE.SeaSerpent) this.count('serpents');
      }),
      events.breachClosed.on(() => this.count('gates')),
      events.riteBroken.on(() => this.count('hours')),
      events.townFreed.on(() => this.count('raids')),
      client.notice.on((kind) => {
        // A new title is worn at once.
        if (kind === 'grandmaster') showHonour('title', t('account.title.grandmaster'));
      }),
      world.playedFrame.on((seconds) => {
        this.#wait -= seconds;
        // The report resets the wait before its first await, so the next frame does not start
        // another.
        if (this.#wait <= 0) void this.report();
      }),
    ];
  }

  readonly count = (deed: Deed): void => {
    this.#deeds[deed]++;
  };

  /**
   * Sets the renown level, on which the seals on the player's weapons depend. Ignores answers that arrive after the end.
   */
  readonly setLevel = (level: number): void => {
    if (this.#hasEnded) return;
    this.#level = level;
    if (switches.renown === level) return;
    switches.renown = level;
    reapplyHeldEnchantments(this.world.player);
  };

  readonly report = async (): Promise<void> => {
    this.#wait = REPORT_INTERVAL_S;
    const deeds = reportOf(this.#deeds);
    // With no deeds nothing is asked, though the wait has already started anew.
    if (Object.values(deeds).every((count) => count === 0)) return;
    // Taken off before the answer, so deeds counted meanwhile are kept apart: if 5 are sent and 2
    // more follow, 2 remain on success and 7 after a refusal.
    for (const deed of Object.keys(deeds) as Deed[]) this.#deeds[deed] -= deeds[deed];
    const answer = await this.service.ask('deeds', { character: this.character, ...deeds });
    if (answer.ok) this.#onAnswer(answer);
    // Sent again with the next report.
    else for (const deed of Object.keys(deeds) as Deed[]) this.#deeds[deed] += deeds[deed];
  };

  #onAnswer(answer: UnknownRecord): void {
    if (this.#hasEnded) return;
    // A missing, unreadable or zero level counts as 1.
    const level = Number(answer['level']) || 1;
    if (level !== this.#level) this.client.sendRenown();
    // Must come before setLevel, which overwrites the old level. While that is still 0 no card is
    // shown, as nothing is known to have risen.
    if (this.#level > 0 && level > this.#level) showRisen(level, starsAt(level) - starsAt(this.#level));
    this.setLevel(level);
    const earned = answer['auras'];
    for (const aura of AURAS)
      if (Array.isArray(earned) && earned.includes(aura))
        showHonour('aura', sentences(t(`account.aura.${aura}`), t('lootBanner.honour.wear')));
    // Whole hours since the epoch: 7,199,999 ms gives 1 and 7,200,000 gives 2. The notice thus
    // appears at most once in each clock hour.
    const hour = Math.floor(Date.now() / HOUR);
    if (answer['capped'] !== true || hour === this.#cappedIn) return;
    this.#cappedIn = hour;
    hudText(t('online.renownCapped'));
  }

  end(): void {
    // Runs as far as the request before the next line, so the last deeds still go out; the answer
    // finds the game ended and changes nothing.
    void this.report();
    // Must precede the flag below, which would make setLevel return early and leave the old level
    // in the switches.
    this.setLevel(0);
    this.#hasEnded = true;
    for (const undo of this.#undo) undo();
  }
}
