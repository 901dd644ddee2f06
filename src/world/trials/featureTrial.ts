/** Turns each feature the other way and back, alone and with others that touch the same part of the game. */

import type { Json } from '../../core/saveSection';
import { FEATURES, type FeatureName } from '../../systems/settings/features';
import { setTile, tileFor } from '../../systems/settings/featureTiles';
import { obstacleTo, readControl } from '../../systems/settings/modSettings';
import { specOf } from '../../systems/settings/settings';
import { prefSpec, type UiPrefs } from '../../systems/settings/uiPrefs';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import { Eyes, PICTURES, SIGNS, type Sign, UNSIGNED } from './featureSigns';

/** Another value of a feature. */
function otherValue(name: FeatureName): Json {
  const { store, vendor, key } = tileFor(name).control;
  const value = readControl({ store, vendor, key });
  if (typeof value === 'boolean') return !value;
  const spec = store === 'prefs' ? prefSpec(key as keyof UiPrefs) : specOf(vendor, key);
  // A slider jumps to an end of its range, the far one if it already stands at one: from 0 to 1 it
  // goes 0 to 1, but 0.4 or 1 to 0.
  if (spec?.kind === 'slider') return value === spec.min ? spec.max : spec.min;
  const choices = spec?.kind === 'choice' ? spec.values : [];
  // With no other choice to take, the value stays as it is.
  return choices.find((choice) => choice !== value) ?? value;
}

/**
 * Returns one line of text per fault, so an empty list means that no check failed.
 */
export async function featureTrial(
  world: WorldRuntime,
  fights: Fights,
  place: keyof typeof SIGNS,
  { only, together = false, pictures = true }: { only?: string; together?: boolean; pictures?: boolean } = {},
): Promise<readonly string[]> {
  const eyes = new Eyes(world, fights);
  const signs: Partial<Record<FeatureName, Sign>> = SIGNS[place];
  // A feature without a sign gives its reason as the single entry, and nothing is played.
  if (only && only in UNSIGNED) return [`${only}: ${UNSIGNED[only as keyof typeof UNSIGNED]}`];
  const faults: string[] = [];
  // A feature that has its sign at another place leaves no names here, and the result is then
  // empty.
  const names = (Object.keys(signs) as FeatureName[]).filter(
    (name) => (!only || name === only) && (pictures || !PICTURES.has(signs[name]!)),
  );
  // As JSON, signs that are arrays or numbers compare by content with ===.
  const look = async (name: FeatureName) => JSON.stringify(await signs[name]!(eyes));
  /** Looks with the feature as it is, and turned the other way. */
  const lookTwice = async (name: FeatureName, isStill: boolean): Promise<readonly string[]> => {
    const tile = tileFor(name);
    const own = readControl(tile.control);
    const before = await look(name);
    setTile(tile, otherValue(name));
    try {
      if (!isStill) await eyes.play();
      return [before, await look(name)];
    } finally {
      // Also runs when the look throws, so that the next check starts from the player's own
      // setting.
      setTile(tile, own);
    }
  };
  const prove = async (name: FeatureName, beside: string) => {
    const prepare = PICTURES.get(signs[name]!);
    const isStill = prepare !== undefined;
    await eyes.play();
    await prepare?.(eyes);
    // Paused only after the steps and the preparation, so that the three pictures show the same
    // moment.
    const resume = isStill ? eyes.pause() : () => {};
    try {
      const [before = '', other] = await lookTwice(name, isStill);
      if (!isStill) await eyes.play();
      const after = await look(name);
      const isIdle = obstacleTo(name) !== null;
      const fault = (what: string) => faults.push(`${name}${beside} ${what}: ${before.slice(0, 60)}`);
      // A feature with an obstacle must look the same both ways, any other must differ. Equal
      // signs without an obstacle give true !== false, a fault.
      if ((before === other) !== isIdle) fault(isIdle ? 'has an effect' : 'changes nothing');
      if (before !== after) fault(`is not as before, but ${after.slice(0, 60)}`);
    } catch (error) {
      // An error in a look becomes a fault, and the remaining features still get their turn.
      faults.push(`${name}${beside}: ${error}`);
    } finally {
      resume();
    }
  };
  for (const name of names) {
    await prove(name, '');
    if (!together) continue;
    // Sharing a part is mutual, so each such pair is tried twice, once with either feature as the
    // partner.
    const partners = names.filter(
      (other) =>
        other !== name && FEATURES[other].touches.some((part) => FEATURES[name].touches.includes(part)),
    );
    for (const other of partners) {
      const tile = tileFor(other);
      const own = readControl(tile.control);
      // The partner stays turned through the whole check, including the question whether something
      // stands in the feature's way.
      setTile(tile, otherValue(other));
      await prove(name, ` beside ${other}`);
      setTile(tile, own);
    }
  }
  return faults;
}
