/** The test room: starts with a prepared character in the normal world. Nothing is saved. */

import { useSignal } from '@preact/signals';
import { WEATHERS, type Weather } from '../../land/weather/weather';
import { CLASSES, className } from '../../rules/character/classes';
import { TEST_PRESETS, type TestPreset, testCharacter } from '../../rules/character/testCharacter';
import {
  TEST_SEASONS,
  type TestDoor,
  type TestSeason,
  type TestStart,
  type WorldStart,
} from '../../systems/worldStart';
import { ChoiceRow } from '../parts/choiceRow';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/**
 * Ways into the world other than a plain start, each with the key of its label. `as const` keeps
 * the exact keys for `t`, while `satisfies` checks that each door is a `TestDoor`.
 */
const DOORS = [
  ['ladder', 'menu.test.enterLadder'],
  ['spawn', 'menu.test.spawn'],
  ['ride', 'menu.test.rideOut'],
  ['sail', 'menu.test.setSail'],
] as const satisfies readonly (readonly [TestDoor, string])[];

/**
 * Every row ends in `go`, with a preset and a description of the start. The presets start with an
 * empty description, the doors and the outdoors row with the Knight.
 */
function TestRoom({ close, enter }: { close(): void; enter(start: WorldStart): void }) {
  // Season and weather count only for the outdoors row, which reads them when pressed. They begin
  // anew with every opening of the window.
  const season = useSignal<TestSeason>('summer');
  const weather = useSignal<Weather>('sunny');
  // Builds the prepared character at the moment of the press and passes it on together with the
  // start.
  const go = (preset: TestPreset, start: TestStart) => {
    // Closes first, so that this window is gone when `enter` begins to build the world.
    close();
    enter({ character: testCharacter(preset), test: start });
  };
  // Every preset must also be the name of a class in `CLASSES`: the lookup for its label has no
  // fallback.
  return (
    <Window title={t('menu.test.title')} onClose={close}>
      <p class="message">{t('menu.test.blurb')}</p>
      {TEST_PRESETS.map((preset) => (
        <ActionRow
          key={preset}
          label={t('menu.test.enterAs', { preset: className(CLASSES.find(({ name }) => name === preset)!) })}
          onPress={() => go(preset, {})}
        />
      ))}
      {DOORS.map(([door, label]) => (
        <ActionRow key={door} label={t(label)} onPress={() => go('Knight', { door })} />
      ))}
      <Section title={t('menu.test.outdoorsName')} />
      <ChoiceRow
        label={t('menu.test.season')}
        value={season.value}
        choices={TEST_SEASONS.map((value) => ({ value, label: t(`menu.test.season.${value}`) }))}
        onChange={(value) => (season.value = value)}
      />
      <ChoiceRow
        label={t('menu.test.weather')}
        value={weather.value}
        choices={WEATHERS.map((value) => ({ value, label: t(`menu.test.weather.${value}`) }))}
        onChange={(value) => (weather.value = value)}
      />
      <ActionRow
        label={t('menu.test.outdoors')}
        note={t('menu.test.outdoorsNote')}
        onPress={() => go('Knight', { outdoors: { season: season.value, weather: weather.value } })}
      />
    </Window>
  );
}

export const showTestRoom = (enter: (start: WorldStart) => void): (() => void) =>
  showWindow((close) => <TestRoom close={close} enter={enter} />);
