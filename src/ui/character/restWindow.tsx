/** Resting and waiting: a preview, the choice of hours, and the progress. */

import { useSignal } from '@preact/signals';
import { useEffect, useMemo } from 'preact/hooks';
import { wholePoints } from '../../rules/character/vitals';
import type { RestKind, RestPreview } from '../../rules/survival/rest';
import { PlayerWindow } from '../classic/playerWindow';
import { Bar } from '../parts/pieces';
import { ActionRow, SliderRow } from '../parts/rows';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import './character.css';

/**
 * What the window needs from the game. `begin` comes first, then `hour` once per hour passed.
 * `finish` follows only if no call of `hour` has returned closing lines.
 */
export interface RestHost {
  /** What `hours` of sleep would restore. */
  preview(hours: number): RestPreview | null;
  /** Hours of sleep until everything is restored. */
  hoursUntilWell(): number;
  /** Null if sleep does not bring the morning nearer. */
  hoursUntilMorning(): number | null;
  /** Why the player cannot sleep here, only wait; null if they can. */
  readonly noSleep: string | null;
  begin(mode: RestKind, hours: number): void;
  /** Advances by an hour. Returns the closing lines if the rest ended early, or null if it continues. */
  hour(): readonly string[] | null;
  /**
   * Asked after an hour has passed, and only in a rest that lasts until everything is healed.
   */
  healed(): boolean;
  /** Ends the rest: the player stopped it, or all hours have passed. */
  finish(): readonly string[];
  /**
   * Each is drawn on a bar with a maximum of 1, so these are shares and not points.
   */
  vitals(): { readonly health: number; readonly fatigue: number; readonly magicka: number };
  clock(): string;
}

/** Real milliseconds per hour of rest. */
const HOUR_MS = 220;
/**
 * The top of the slider, and also the reserve added when resting until healed: if 10 hours are
 * expected, the plan allows 34, so slower healing does not end the rest too soon.
 */
const MAX_HOURS = 24;

/**
 * `hours` is the upper limit; with `untilHealed` the rest may end before it.
 */
type Plan = { readonly mode: RestKind; readonly hours: number; readonly untilHealed: boolean };

const POOLS = ['health', 'magicka', 'fatigue'] as const;
/**
 * Words and bars use `magic` where the pool is called `magicka`.
 */
const kindOf = (pool: (typeof POOLS)[number]) => (pool === 'magicka' ? 'magic' : pool);

/**
 * One slider sets the hours for sleeping, waiting and meditating. Where sleep is refused, its rows
 * are disabled but the other two still work.
 */
function Menu({ host, start }: { readonly host: RestHost; start(plan: Plan): void }) {
  const hours = useSignal(8);
  const { noSleep } = host;
  const preview = noSleep === null ? host.preview(hours.value) : null;
  // Pools without a change in the preview are left out of the note.
  const changes = POOLS.flatMap((pool) => {
    const change = preview?.[pool];
    if (!change) return [];
    const name = t(`hud.${kindOf(pool)}`);
    return [t('rest.preview', { name, from: wholePoints(pool, change.from), to: change.to })];
  });
  // Asked once per host, so moving the slider does not work them out again.
  const [untilWell, untilMorning] = useMemo(() => [host.hoursUntilWell(), host.hoursUntilMorning()], [host]);
  return (
    <>
      {noSleep && <p class="message">{noSleep}</p>}
      <ActionRow
        label={t('rest.untilHealed')}
        value={t('rest.takes', { n: untilWell })}
        disabled={noSleep !== null}
        onPress={() => start({ mode: 'rest', hours: untilWell + MAX_HOURS, untilHealed: true })}
      />
      {untilMorning !== null && (
        <ActionRow
          label={t('rest.untilMorning')}
          value={t('rest.takes', { n: untilMorning })}
          disabled={noSleep !== null}
          onPress={() => start({ mode: 'rest', hours: untilMorning, untilHealed: false })}
        />
      )}
      <SliderRow
        label={t('rest.hours')}
        value={hours.value}
        min={1}
        max={MAX_HOURS}
        step={1}
        text={String(hours.value)}
        onChange={(value) => (hours.value = value)}
      />
      <ActionRow
        label={t('rest.sleep', { n: hours.value })}
        note={changes.join(' · ')}
        disabled={noSleep !== null}
        onPress={() => start({ mode: 'rest', hours: hours.value, untilHealed: false })}
      />
      <ActionRow
        label={t('rest.wait', { n: hours.value })}
        onPress={() => start({ mode: 'loiter', hours: hours.value, untilHealed: false })}
      />
      <ActionRow
        label={t('rest.meditate', { n: hours.value })}
        note={t('rest.meditateNote')}
        onPress={() => start({ mode: 'meditate', hours: hours.value, untilHealed: false })}
      />
    </>
  );
}

/**
 * Passes through three phases: the menu while there is no plan, the hours while there is no `end`,
 * then the closing lines.
 */
function RestWindow(props: {
  readonly host: RestHost;
  readonly close: () => void;
  readonly asleep?: number | undefined;
}) {
  const { host, close, asleep } = props;
  const plan = useSignal<Plan | null>(null);
  const passed = useSignal(0);
  const end = useSignal<readonly string[] | null>(null);
  const start = (chosen: Plan) => {
    // For a rest until healed, the host is told the expected hours, without the reserve that the
    // plan carries.
    host.begin(chosen.mode, chosen.untilHealed ? host.hoursUntilWell() : chosen.hours);
    plan.value = chosen;
  };
  // Runs once on mounting, so a rest given from outside begins without a choice in the menu.
  useEffect(() => {
    if (asleep !== undefined) start({ mode: 'rest', hours: asleep, untilHealed: false });
  }, []);
  const { value: now } = plan;
  // Each run sets a timer for a single hour. Counting up `passed` runs the effect again, which
  // sets the next, until `end` holds a value.
  useEffect(() => {
    if (!now || end.value) return undefined;
    const timer = setTimeout(() => {
      // The hour is played before it is counted, so a plan of 3 hours ends right after the third
      // call.
      const over = host.hour();
      passed.value++;
      // Lines from `hour` mean the rest is already over, so `finish` is not called as well.
      if (over) end.value = over;
      else if (passed.value >= now.hours || (now.untilHealed && host.healed())) end.value = host.finish();
      // An empty list leaves nothing to read, so the window closes without the last phase.
      if (end.value?.length === 0) close();
    }, HOUR_MS);
    // Clears the waiting timer when the window goes away, or another hour would pass after it
    // closed.
    return () => clearTimeout(timer);
  }, [now, passed.value]);
  const stop = () => {
    // A rest under way must be ended at the host. In the menu nothing has begun, and after `end`
    // it is already over.
    if (now && !end.value) host.finish();
    close();
  };
  // Read on each drawing, so the bars follow every hour that passes.
  const vitals = host.vitals();
  const bars = POOLS.map((pool) => {
    const name = t(`hud.${kindOf(pool)}`);
    return (
      <div key={pool}>
        <span aria-hidden="true">{name}</span>
        <Bar kind={kindOf(pool)} value={vitals[pool]} max={1} label={name} />
      </div>
    );
  });
  // The key changes with the phase, so each one mounts a fresh window.
  return (
    <PlayerWindow
      next="characterSheet"
      aside={<div class="resting">{bars}</div>}
      key={now ? (end.value ? 'end' : 'hours') : 'menu'}
      title={t('keys.action.rest')}
      size="small"
      action="rest"
      onClose={stop}
    >
      {!now && <Menu host={host} start={start} />}
      {now && (
        <div class="resting">
          <p class="question">{host.clock()}</p>
          {end.value ? (
            end.value.map((line) => (
              <p key={line} class="message">
                {line}
              </p>
            ))
          ) : (
            <p class="message">{t('rest.passed', { n: passed.value })}</p>
          )}
          {bars}
        </div>
      )}
    </PlayerWindow>
  );
}

/** With `asleep`, starts to sleep at once for that many hours. */
export const showRestWindow = (host: RestHost, onClose: () => void, asleep?: number): (() => void) =>
  showWindow((close) => <RestWindow host={host} close={close} asleep={asleep} />, onClose);
