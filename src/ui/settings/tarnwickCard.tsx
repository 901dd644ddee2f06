/** Files with 3D bodies for people: whose files are in use, the player's own, and problems with them. */

import { useEffect, useState } from 'preact/hooks';
import { raceName, raceOf } from '../../rules/character/races';
import { pickFiles } from '../../systems/data/pickedFiles';
import {
  clearStoredTarnwick,
  countTarnwickArchives,
  hasTarnwickArms,
  type TarnwickOwner,
  type TarnwickProblem,
  tarnwickDataChanged,
  tarnwickOwner,
  tarnwickProblems,
  tarnwickStatusChanged,
} from '../../systems/packs/tarnwickData';
import { getPref, setPref, watchPref } from '../../systems/settings/uiPrefs';
import { messageBox } from '../notify';
import { ActionRow, Section, SwitchRow } from '../parts/rows';
import { t } from '../words';
import { addTarnwickFiles } from './addFiles';

/** The files may contain races that the game does not have. */
function peopleName(id: string): string {
  // An id without a known race is shown as it is, so a problem with such files can still name it.
  const race = raceOf({ race: id });
  return race ? raceName(race) : id;
}

/**
 * There is no default case: under strict null checks a new kind of problem does not compile until
 * it has its own line here.
 */
function lineOf(trouble: TarnwickProblem): string {
  switch (trouble.kind) {
    case 'files':
      return t('menu.packs.notWorking', trouble);
    case 'noBody': {
      const race = peopleName(trouble.race);
      // Two texts, because a sentence that lists the found races would end in nothing when the
      // list is empty.
      return trouble.found.length > 0
        ? t('menu.tarn.noBody', { race, found: trouble.found.map(peopleName) })
        : t('menu.tarn.noBodyNone', { race });
    }
    case 'third':
      return t('menu.tarn.thirdRefused', trouble);
    case 'arms':
      return t('menu.tarn.notInArms', trouble);
  }
}

async function attach(): Promise<void> {
  // Without a result from the picker nothing is added. The card is not told directly either way;
  // it follows the change signals it listens to.
  const files = await pickFiles(['.qba', '.qsm']);
  if (files) await addTarnwickFiles(files);
}

async function remove(): Promise<void> {
  const title = t('menu.tarn.removeTitle');
  const buttons = [t('menu.packs.removeYes'), t('keys.cancel')];
  // The answer is the index of the pressed button, so 0 stands for the first entry of `buttons`.
  // Changing the order of that array would make cancel delete the files; any answer other than 0
  // leaves them alone.
  if ((await messageBox(t('menu.tarn.removeBody'), { title, buttons })) === 0) await clearStoredTarnwick();
}

/**
 * Reads both values together, so that one state update replaces them as a pair. Each call builds a
 * new object, which makes every status change redraw the card.
 */
const newsNow = () => ({ troubles: tarnwickProblems(), armsStand: hasTarnwickArms() });

/** The player's arms in first person: the 3D model or the painted hands. */
function ArmsRow({ stand }: { readonly stand: boolean }) {
  const [on, setOn] = useState(() => getPref('tarnArms'));
  // The switch moves through this watcher: pressing it only writes the preference, and a change
  // made elsewhere arrives the same way. The returned stop function serves as the effect's
  // cleanup.
  useEffect(() => watchPref('tarnArms', setOn), []);
  return (
    <SwitchRow
      label={t('menu.tarn.arms')}
      note={t(on && !stand ? 'menu.tarn.buildsLater' : 'menu.tarn.armsNote')}
      on={on}
      onChange={(value) => setPref('tarnArms', value)}
    />
  );
}

export function TarnwickCard() {
  const [attached, setAttached] = useState(0);
  /** Undefined until the files have been checked. */
  const [owner, setOwner] = useState<TarnwickOwner | null>();
  // The function itself is passed, not its result, so that it runs for the first render only and
  // not on each one.
  const [{ troubles, armsStand }, setNews] = useState(newsNow);
  useEffect(() => {
    // The two queries are independent and not awaited, so the number of archives and the owner may
    // appear one after the other.
    const look = () => {
      void countTarnwickArchives().then(setAttached);
      void tarnwickOwner().then(setOwner);
    };
    look();
    // A change of the data asks for the count and the owner again; a change of status only rereads
    // the problems and the arms, which need no waiting.
    const stops = [tarnwickDataChanged.on(look), tarnwickStatusChanged.on(() => setNews(newsNow()))];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  // A null owner differs from undefined: the row for attaching files shows with null, but the row
  // for the arms does not. 'folder' only adds a note; attaching and removing do not depend on it.
  const isOwn = owner === 'folder';
  return (
    <>
      <Section title={t('menu.tarn.title')} />
      <div class="row">
        <span class="note">{t('menu.tarn.line')}</span>
      </div>
      <div class="row">
        <span class="label">{t('menu.tarn.data')}</span>
        {isOwn && <span class="note">{t('menu.tarn.ownFolder')}</span>}
        <span class="value">{t('menu.tarn.archives', { n: attached })}</span>
      </div>
      {owner !== undefined && <ActionRow label={t('menu.tarn.attach')} onPress={() => void attach()} />}
      {attached > 0 && <ActionRow label={t('menu.tarn.remove')} onPress={() => void remove()} />}
      {owner && <ArmsRow stand={armsStand} />}
      {troubles.map((trouble) => (
        <div key={trouble.kind} class="row">
          <span class="label">{lineOf(trouble)}</span>
        </div>
      ))}
    </>
  );
}
