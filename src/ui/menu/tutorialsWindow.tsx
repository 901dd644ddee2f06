/** Help on the game's controls and rules by subject, with the player's own keys. */

import { ACTIONS } from '../../systems/input/actions';
import { keyOf } from '../../systems/input/keyOf';
import { ActionRow } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import '../journal/journal.css';

/** In the order in which new players need them. */
const SUBJECTS = [
  'moving',
  'fighting',
  'magic',
  'things',
  'needs',
  'levels',
  'quests',
  'travel',
  'law',
  'saving',
  'kingsGambit',
] as const;

/** Key names by action, for texts that mention keys. */
const keyNames = (): Record<string, string> =>
  Object.fromEntries(ACTIONS.map((action) => [action, keyOf(action)]));

const showTutorial = (subject: (typeof SUBJECTS)[number]) =>
  showWindow((close) => (
    <Window title={t(`tutorials.${subject}.title`)} onClose={close} closeLabel={t('menu.home.back')}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a reader without a mouse scrolls it by keys */}
      <article class="book" tabIndex={0} data-first="">
        <p>{t(`tutorials.${subject}.body1`, keyNames())}</p>
        <p>{t(`tutorials.${subject}.body2`, keyNames())}</p>
      </article>
    </Window>
  ));

export const showTutorials = (): (() => void) =>
  showWindow((close) => (
    <Window title={t('menu.rail.tutorials')} size="small" onClose={close}>
      {SUBJECTS.map((subject) => (
        <ActionRow
          key={subject}
          label={t(`tutorials.${subject}.title`)}
          onPress={() => showTutorial(subject)}
        />
      ))}
    </Window>
  ));
