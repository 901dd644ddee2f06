/** The quick keys as other windows know them: whatever is lit there can be laid on one. */

import { useLayoutEffect, useRef } from 'preact/hooks';
import { QUICK_SLOTS } from '../../rules/character/quickSlots';
import type { SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import type { Action } from '../../systems/input/actions';
import { readBindings } from '../../systems/input/bindings';
import { buttonText } from '../../systems/input/controlsConfig';
import { KeyButton } from '../parts/keyPrompt';
import { pickFromList } from '../parts/pickFromList';
import { onShortcut } from '../parts/uiKeys';
import { t } from '../words';

export interface QuickShelf {
  /** What each slot holds, by name; null for an empty one. */
  names(): readonly (string | null)[];
  put(slot: number, thing: ItemRecord | SpellRecord): void;
}

export const quickAction = (slot: number): Action => `quick${slot + 1}` as Action;

const SLOTS = Array.from({ length: QUICK_SLOTS }, (_, slot) => slot);

/** A number for a number key: on so small a sign nothing more has room. */
export function quickKeyName(slot: number): string {
  const { primary, secondary } = readBindings()[quickAction(slot)];
  const code = primary ?? secondary;
  return /^Digit(\d)$/.exec(code ?? '')?.[1] ?? buttonText(code);
}

interface Laying {
  readonly shelf: QuickShelf;
  /** What the keys lay: whatever is lit; null for nothing of one's own. */
  readonly thing: ItemRecord | SpellRecord | null;
  /** Told in words what lies where now. */
  told(line: string): void;
}

function lay({ shelf, thing, told }: Laying, slot: number): void {
  if (!thing) return;
  shelf.put(slot, thing);
  told(t('quick.laid', { name: shelf.names()[slot] ?? thing.name, key: quickKeyName(slot) }));
}

/** In a window that shows what is one's own, each quick key lays what is lit on itself. */
export function QuickKeys(props: Laying) {
  const latest = useRef(props);
  latest.current = props;
  const place = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const stops = SLOTS.flatMap((slot) => {
      const { primary, secondary } = readBindings()[quickAction(slot)];
      const act = () => !place.current?.closest('[inert]') && lay(latest.current, slot);
      return [primary, secondary].flatMap((code) => (code ? [onShortcut({ code, pad: '', act })] : []));
    });
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return <span ref={place} />;
}

/** The same from a list, for pads and fingers. */
export function QuickKeyButton(props: Laying) {
  const choose = () => {
    const names = props.shelf.names();
    const labels = SLOTS.map((slot) =>
      t('quick.slot', { key: quickKeyName(slot), name: names[slot] ?? t('gear.nothing') }),
    );
    pickFromList(labels, (slot) => lay(props, slot), t('quick.lay'));
  };
  return (
    <>
      <QuickKeys {...props} />
      <KeyButton code="KeyG" pad="Pad11" disabled={!props.thing} label={t('quick.lay')} onPress={choose} />
    </>
  );
}
