/** The arena window: the player's place on the ladder, the champions of each tier, and the next bout. */

import { useEffect, useState } from 'preact/hooks';
import type { Bout } from '../../rules/arena/ladder';
import { WINS_PER_TIER } from '../../rules/arena/ladder';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { closeAllWindows, showWindow } from '../parts/windowStack';
import { t } from '../words';
import './arenaWindow.css';
import { holdersOf, type Ladder, tierName } from './hallLines';

/**
 * One card of the hall. `empty` is a line shown below the rows, or null for none; it does not
 * depend on whether `rows` is empty.
 */
export interface HallCard {
  readonly title: string;
  readonly sub: string;
  readonly rows: readonly { readonly name: string; readonly season: string; readonly you: boolean }[];
  readonly empty: string | null;
}

export interface ArenaHost extends Ladder {
  readonly bout: Bout | null;
  readonly foe: string;
  readonly gold: number;
  /** Cards about other players; empty in the offline game. */
  readonly others: Promise<readonly HallCard[]>;
  fight(): void;
  /** Takes the player to a seat in the stands. */
  watch(): void;
}

/**
 * A plain function and not a component, so that it can be passed to `map`; the key is therefore
 * set on the section itself, and titles must differ within a list. Rows are keyed by name and
 * season together, as the player may hold several tiers under one name.
 */
export function arenaHallCard({ title, sub, rows, empty }: HallCard) {
  return (
    <section key={title} class="aw-card aw-hall">
      <Section title={title} />
      <p class="aw-boardsub">{sub}</p>
      {rows.length > 0 && (
        <ol class="aw-mini aw-hallrows">
          {rows.map(({ name, season, you }) => (
            <li key={name + season} class={you ? 'you' : ''}>
              <span class="aw-n">{name}</span>
              <span class="aw-pts">{season}</span>
            </li>
          ))}
        </ol>
      )}
      {empty !== null && <p class="aw-empty">{empty}</p>}
    </section>
  );
}

/**
 * Shows nothing until the promise is fulfilled, so the rest of the window does not wait for it.
 */
function Others({ cards }: { readonly cards: ArenaHost['others'] }) {
  const [loaded, setLoaded] = useState<readonly HallCard[]>([]);
  useEffect(() => {
    // A rejection is swallowed on purpose of the second handler: the cards stay as they were, and
    // no unhandled rejection is reported.
    void cards.then(setLoaded, () => {});
  }, [cards]);
  return loaded.map(arenaHallCard);
}

/**
 * Progress, bout, foe and gold are read once, before the window is shown, so the window keeps
 * these values until it is mounted again. Without a bout there is no row for fighting. A fee equal
 * to the player's gold can still be paid: with 50 gold, a fee of 50 is enabled and one of 51 is
 * not.
 */
export function mountArenaWindow(host: ArenaHost): () => void {
  const { progress, bout, foe, gold } = host;
  const { record } = progress;
  const hall: HallCard = {
    title: t('arena.ladder.hall'),
    sub: t('arena.ladder.record', { wins: record.wins, losses: record.losses }),
    rows: holdersOf(host),
    empty: null,
  };
  return showWindow((close) => (
    <Window
      title={t('arena.ladder.title')}
      size="small"
      onClose={close}
      footer={<b>{t('gear.gold', { gold })}</b>}
    >
      <p class="message">
        {bout
          ? t(bout.champion ? 'arena.ladder.callChampion' : 'arena.ladder.standing', {
              tier: tierName(progress.tier),
              won: progress.won,
              bouts: WINS_PER_TIER,
              name: foe,
            })
          : t('arena.ladder.grand')}
      </p>
      {bout && (
        <ActionRow
          label={t('arena.ladder.fight', { name: foe })}
          note={t('arena.ladder.purse', { gold: bout.purse })}
          value={bout.fee > 0 ? t('trade.price', { gold: bout.fee }) : t('arena.ladder.paid')}
          disabled={bout.fee > gold}
          onPress={() => {
            // Closing comes first, because afterwards it would also take away a window that the
            // bout had opened.
            closeAllWindows();
            host.fight();
          }}
        />
      )}
      <ActionRow
        label={t('arena.watch')}
        note={t('arena.watch.note')}
        onPress={() => {
          // The same order as for a fight: the windows are gone before the player is moved.
          closeAllWindows();
          host.watch();
        }}
      />
      {arenaHallCard(hall)}
      <Others cards={host.others} />
    </Window>
  ));
}
