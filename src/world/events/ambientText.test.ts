/*
 * Runs the feature on a stub world with a fake clock and weather, and checks whether a given line
 * can turn up. The display is replaced by a set that collects the texts.
 */
import { expect, it, vi } from 'vitest';
import { CLIMATE, type Climate } from '../../core/codes/places';
import { Emitter } from '../../core/emitter';
import type { Weather } from '../../land/weather/weather';
import { writeModSetting } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import { testWorld } from '../testWorld';
import { AmbientText } from './ambientText';

/**
 * Vitest moves `vi.mock` above the imports, so the set it uses must be hoisted as well.
 */
const shown = vi.hoisted(() => new Set<string>());
vi.mock('../../ui/hud/ambientLine', () => ({
  AmbientLine: class {
    show = (text: string) => shown.add(text);
    end() {}
  },
}));

/**
 * World minutes with months of 30 days, counted from zero: June begins at 216000.
 */
const [JUNE, JANUARY] = [5 * 30 * 1440, 0];

it.each<[line: string, month: number, hour: number, Climate, Weather, isTold: boolean]>([
  ['ambient.night.0', JUNE, 23, CLIMATE.Woodlands, 'sunny', true],
  ['ambient.night.0', JUNE, 23, CLIMATE.Woodlands, 'thunder', false],
  ['ambient.highlands.0', JUNE, 12, CLIMATE.Highlands, 'sunny', true],
  ['ambient.highlands.0', JANUARY, 12, CLIMATE.Highlands, 'sunny', false],
])(
  '%s in month %i at %i:00, in climate %i and %s weather: %s',
  (line, month, hour, climate, weather, isTold) => {
    for (const [key, value] of [
      ['Enabled', true],
      ['textChance', 100],
    ] as const)
      writeModSetting('ambientText', key, value);
    // The set is shared by all rows, so texts from the row before must go.
    shown.clear();
    const playedFrame = new Emitter<[number]>();
    const world = testWorld({
      playedFrame,
      clock: { hour, worldMinutes: month + hour * 60 },
      climateHere: () => climate,
      controller: { mode: 'exterior', scene: { location: null } },
      sky: { weather },
    });
    const text = new AmbientText(world, {} as HTMLElement);
    // Each step outlasts the first wait of 20 s. The choice stays random; many steps make a missed
    // line very unlikely.
    for (let time = 0; time < 200; time++) playedFrame.emit(1000);
    expect(shown.has(t(line as 'ambient.night.0'))).toBe(isTold);
    text.end();
  },
);
