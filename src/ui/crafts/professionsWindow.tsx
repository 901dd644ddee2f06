/** Professions and gathered materials: a page for each profession, and the Stores. */

import { useSignal } from '@preact/signals';
import { useMemo } from 'preact/hooks';
import { MINUTES_PER_DAY } from '../../core/clock';
import { GREAT_BEASTS } from '../../rules/crafts/catches';
import { makerDiscount } from '../../rules/crafts/disenchant';
import { SKILLED_GAIN } from '../../rules/crafts/finds';
import { potionsPerBrew } from '../../rules/crafts/making';
import { CHANGE, choosePath, pathsOf } from '../../rules/crafts/paths';
import { APOTHECARYS, POTENT, potentChance, UNBRUISED } from '../../rules/crafts/potency';
import {
  levelIn,
  levelOfRank,
  PROFESSIONS,
  type Profession,
  rankIn,
  TOP_LEVEL,
  xpAt,
} from '../../rules/crafts/professions';
import { STATIONS } from '../../rules/crafts/stations';
import { gatheredToday, greatToday, type PathId, type WorkRecord } from '../../rules/crafts/workRecord';
import { readSetting, writeSetting } from '../../systems/settings/settings';
import { isTogether } from '../../systems/settings/sharedRules';
import { labelled } from '../../text/compose';
import { dateText } from '../journal/dates';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { coinName, limitText, rankText } from './stationWords';
import { StoresPage } from './storesPage';
import type { WorkPagesHost } from './workPagesHost';
import './work.css';

/**
 * The last rank that has a name to look forward to. At rank 5 the page still announces rank 6 with
 * its level and experience; at 6 the paragraph is left out, so no text or level is looked up for a
 * seventh.
 */
const RANKS_NAMED = 6;
/**
 * The order here is the order of the tabs, and each id is also the end of a text key, so a new
 * page needs its words as well.
 */
const RAILS = ['professions', 'stores'] as const;
type Rail = (typeof RAILS)[number];

/**
 * Both pages report through one notice, which stands in the window's footer and so outlives the
 * page that wrote it.
 */
function WorkPages({ host, close }: { readonly host: WorkPagesHost; readonly close: () => void }) {
  const rail = useSignal<Rail>('professions');
  const notice = useNotice();
  return (
    <Window
      title={t(`prof.page.rail.${rail.value}`)}
      size="large"
      action="professions"
      onClose={close}
      tabs={{
        list: RAILS.map((id) => ({ id, label: t(`prof.page.rail.${id}`) })),
        active: rail.value,
        onSelect: (id) => {
          rail.value = id;
          // Called without a line, since the last message belongs to the page being left.
          notice.say();
        },
      }}
      footer={<NoticeLine of={notice} />}
    >
      {rail.value === 'professions' ? (
        <Professions host={host} showMessage={notice.say} />
      ) : (
        <StoresPage host={host} showMessage={notice.say} />
      )}
    </Window>
  );
}

/**
 * Two scales meet here: the name comes from the rank, the number from the level. The texts call
 * the level `rank`, so passing `rankIn` for it would show the wrong number.
 */
const rankOf = (work: WorkRecord, id: Profession): string =>
  t('prof.page.rankOf', {
    rankName: t(`prof.rank.${rankIn(work.practice, id)}`),
    rank: levelIn(work.practice, id),
  });

function Professions(props: {
  readonly host: WorkPagesHost;
  showMessage(line: string, refuses?: boolean): void;
}) {
  const { work } = props.host;
  // The window opens on what the player does most. The page beside it follows the focus.
  const usual = useMemo(
    () => PROFESSIONS.toSorted((a, b) => (work.practice[b.id] ?? 0) - (work.practice[a.id] ?? 0))[0]!.id,
    [],
  );
  // Starts at the profession with the most practice, a missing entry counting as 0: with hunting
  // at 90 and fishing at 40 it is hunting. Sorting is stable and works on a copy, so with no
  // practice at all the first row of PROFESSIONS wins. The memo has no dependencies, so the
  // starting row stays put while the window is open.
  const chosen = useSignal<Profession>(usual);
  // A copy of the setting in a signal, because writing the setting does not by itself redraw the
  // switch.
  const gentle = useSignal(readSetting('Gameplay', 'GentleHands'));
  return (
    <div class="workbench">
      <div class="rows">
        {(['gathering', 'crafting'] as const).map((kind) => (
          <section key={kind}>
            <Section title={t(`prof.page.${kind}`)} />
            {PROFESSIONS.filter((row) => row.kind === kind).map(({ id }) => (
              <div key={id} onFocusIn={() => (chosen.value = id)}>
                <ActionRow
                  label={t(`prof.name.${id}`)}
                  first={id === usual}
                  value={work.practice[id] ? rankOf(work, id) : t('prof.page.notPractised')}
                  onPress={() => (chosen.value = id)}
                />
              </div>
            ))}
          </section>
        ))}
        <SwitchRow
          label={t('features.gentleHands.title')}
          note={t('prof.page.gentle')}
          on={gentle.value}
          onChange={(on) => {
            writeSetting('Gameplay', 'GentleHands', on);
            // Read back instead of taking `on`, so the switch shows what the settings now hold.
            gentle.value = readSetting('Gameplay', 'GentleHands');
          }}
        />
      </div>
      <ProfessionPage key={chosen.value} id={chosen.value} {...props} />
    </div>
  );
}

/**
 * The caller uses the profession as the key, so choosing another one mounts the page afresh. A
 * change of path that was armed with one press is thereby dropped.
 */
function ProfessionPage({
  id,
  host,
  showMessage,
}: {
  readonly id: Profession;
  readonly host: WorkPagesHost;
  showMessage(line: string, refuses?: boolean): void;
}) {
  const { work, worldDay } = host;
  const row = PROFESSIONS.find((other) => other.id === id)!;
  // Experience, level and rank all derive from the same practice record. Level is the finer scale
  // that the texts print as a number; rank picks names and decides what is unlocked.
  const [xp, level, rank] = [work.practice[id] ?? 0, levelIn(work.practice, id), rankIn(work.practice, id)];
  // At the top there is no next level, so `xpAt(level + 1)` is not asked for.
  const isMaster = level >= TOP_LEVEL;
  // The enchanting paragraph waits until the rank earns a discount, so no 0 is announced. For
  // provisioning, the chance of a potent brew is asked for without the apothecary, whose share is
  // passed separately as `host.apothecary * APOTHECARYS`. Including it in the chance as well would
  // count it twice.
  return (
    <div class="rows">
      <h3>
        {t('prof.page.rankLine', {
          profession: t(`prof.name.${id}`),
          rank: level,
          rankName: t(`prof.rank.${rank}`),
        })}
      </h3>
      <p class="plain">
        {isMaster ? t('prof.page.xpMaster', { xp }) : t('prof.page.xp', { xp, next: xpAt(level + 1) })} ·{' '}
        {t('prof.page.master')}
      </p>
      {row.kind === 'crafting' && <p class="plain">{limitText(work.practice)}</p>}
      {rank < RANKS_NAMED && (
        <p class="plain">
          {t('prof.page.rankNext', {
            rankName: t(`prof.rank.${rank + 1}`),
            rank: levelOfRank(rank + 1),
            next: t('prof.page.xpMaster', { xp: xpAt(levelOfRank(rank + 1)) }),
          })}
        </p>
      )}
      {id === 'enchanting' && makerDiscount(rank) > 0 && (
        <p class="plain">
          {t('prof.page.enchant.rankPct', {
            profession: t('prof.name.enchanting'),
            rank: level,
            rankName: t(`prof.rank.${rank}`),
            pct: makerDiscount(rank),
          })}
        </p>
      )}
      {id === 'provisioning' && (
        <p class="plain">
          {t('prof.page.alchemy.brew', {
            profession: t('prof.name.provisioning'),
            rank: level,
            rankName: t(`prof.rank.${rank}`),
            n: potionsPerBrew(rank),
            potent: t('prof.page.alchemy.potentAny', { c: potentChance(level, 0), pct: POTENT }),
            withSteps: host.apothecary > 0 ? 'yes' : 'no',
            apothecary: host.apothecary * APOTHECARYS,
            unbruised: UNBRUISED,
          })}
        </p>
      )}
      {row.kind === 'gathering' && (
        <p class="plain">
          {todayText(work, id, worldDay)} {isTogether() && t('prof.page.today.account')}{' '}
          {t('prof.page.skilled', { pct: SKILLED_GAIN * 100 })}
        </p>
      )}
      {row.opens.length > 0 && <Section title={t('prof.page.unlocks')} />}
      {row.opens.map((word) => {
        // The last character of the word is the rank that opens it: a word ending in 3 is dimmed
        // as a note at rank 2 and plain from rank 3. Only one digit is read, so these ranks have
        // to stay below 10.
        const opensAt = Number(word.at(-1));
        return (
          <p key={word} class={opensAt <= rank ? 'plain' : 'note'}>
            {labelled(rankText(opensAt), t(`prof.page.unlocks.${word}`))}
          </p>
        );
      })}
      {row.how.map((word) => (
        <p key={word} class="plain">
          {t(`prof.page.how.${word}`, { off: rank >= 3 ? 'yes' : 'no', pct: makerDiscount(rank) })}
        </p>
      ))}
      {STATIONS.filter(({ profession }) => profession === id).map(({ station, fee }) => (
        <p key={station} class="plain">
          {t(`prof.page.${station}.away`, { fee })}
        </p>
      ))}
      <Paths id={id} host={host} showMessage={showMessage} />
    </div>
  );
}

/** What was gathered today. */
function todayText(work: WorkRecord, id: Profession, day: number): string {
  // The count belongs to the given day. Fishing and hunting have wordings of their own, and the
  // other professions share the one for harvests.
  const n = gatheredToday(work, id, day);
  if (id === 'fishing') return t('prof.page.today.hauls', { hauls: n });
  if (id !== 'hunting') return t('prof.page.today.harvests', { n });
  // Reached by hunting alone, which also shows the great beasts taken today against their daily
  // limit.
  const high = greatToday(work, day);
  return t('prof.page.today.hides', { hides: n, high, highCap: GREAT_BEASTS.most });
}

/** A master's specialisation. Changing it takes two presses. */
function Paths({
  id,
  host,
  showMessage,
}: {
  readonly id: Profession;
  readonly host: WorkPagesHost;
  showMessage(line: string, refuses?: boolean): void;
}) {
  // Changes of path are dated by `today`, whereas the gathering count above goes by `worldDay`.
  const { work, player, today } = host;
  // The path pressed once and waiting for its second press. There is a single slot, so arming
  // another path disarms the first.
  const armed = useSignal<PathId | null>(null);
  const redraw = useSignal(0);
  // `choosePath` changes the work record in place, which no signal notices. Reading the counter
  // here subscribes the component, and raising it in `press` brings the redraw.
  void redraw.value;
  const paths = pathsOf(id);
  // Stands after the hooks, which must run in the same order on every render.
  if (paths.length === 0) return null;
  const choice = work.choices[id];
  const isOpen = levelIn(work.practice, id) >= TOP_LEVEL;
  // The order of the checks matters. The path in force and the one about to take effect come
  // before the level, and only then is a first choice told apart from a change. An open path with
  // another one chosen thus shows the terms of changing, in the armed wording if it was just
  // pressed.
  const state = (path: PathId): string => {
    if (choice?.path === path) return t('prof.page.specs.chosenAt', { rank: TOP_LEVEL });
    if (choice?.next?.path === path)
      return t('prof.page.specs.inEffect', { date: dateText(choice.next.day * MINUTES_PER_DAY) });
    if (!isOpen) return t('prof.page.specs.at', { rank: TOP_LEVEL });
    if (!choice) return t('keys.window.choose');
    // The change is worded as free until the record says that one was made. The cost is passed to
    // both wordings.
    const isFree = !choice.changed;
    const cost = { cost: CHANGE.silver, days: CHANGE.days, coin: coinName() };
    if (armed.value === path) return t(`prof.page.specs.${isFree ? 'respecFreeArmed' : 'respecArmed'}`, cost);
    return t(`prof.page.specs.${isFree ? 'respecFree' : 'respec'}`, cost);
  };
  const press = (path: PathId) => {
    // Only a change needs arming. A first choice goes straight on, and so does a press on the path
    // already chosen, which leaves the answer to `choosePath`. On the second press `armed` equals
    // the path and the test fails, so the change is carried out.
    if (choice && choice.path !== path && armed.value !== path) {
      armed.value = path;
      return;
    }
    // Cleared whatever the outcome, so that after a refusal the next attempt takes two presses
    // again.
    armed.value = null;
    // Null means the choice was made; otherwise the result is the end of the text key that
    // explains the refusal.
    const refusal = choosePath(work, player, id, path, today);
    redraw.value++;
    showMessage(
      refusal
        ? t(`prof.path.refuse.${refusal}`, { days: CHANGE.days, coin: coinName() })
        : t(`prof.path.${path}.name`),
      refusal !== null,
    );
  };
  // The armed row ignores a double press, so that one hurried double click does not both arm and
  // confirm a change.
  return (
    <>
      {paths.map((path) => (
        <ActionRow
          key={path}
          label={t(`prof.path.${path}.name`)}
          note={t(`prof.path.${path}.note`)}
          value={state(path)}
          disabled={!isOpen}
          ignoresDoublePress={armed.value === path}
          onPress={() => press(path)}
        />
      ))}
    </>
  );
}

/**
 * Each call mounts new components, so the window opens on the professions with nothing armed. The
 * function returned is the one `showWindow` gives.
 */
export const showWorkPages = (host: WorkPagesHost): (() => void) =>
  showWindow((close) => <WorkPages host={host} close={close} />);
