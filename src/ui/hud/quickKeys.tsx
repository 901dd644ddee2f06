/** Quick slots as other windows use them: the selected item or spell can be assigned to a slot. */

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
  /** The names of what is in the slots; null for an empty one. */
  names(): readonly (string | null)[];
  put(slot: number, thing: ItemRecord | SpellRecord): void;
}

export const quickAction = (slot: number): Action => `quick${slot + 1}` as Action;

const SLOTS = Array.from({ length: QUICK_SLOTS }, (_, slot) => slot);

/** Only the digit of a number key, because there is no room for more. */
export function quickKeyName(slot: number): string {
  const { primary, secondary } = readBindings()[quickAction(slot)];
  const code = primary ?? secondary;
  return /^Digit(\d)$/.exec(code ?? '')?.[1] ?? buttonText(code);
}

interface Laying {
  readonly shelf: QuickShelf;
  /** The selected item or spell; null if it is not the player's. */
  readonly thing: ItemRecord | SpellRecord | null;
  /** Called with a message after each change. */
  showMessage(line: string): void;
}

function lay({ shelf, thing, showMessage }: Laying, slot: number): void {
  if (!thing) return;
  shelf.put(slot, thing);
  showMessage(t('quick.laid', { name: shelf.names()[slot] ?? thing.name, key: quickKeyName(slot) }));
}

/** In windows that show the player's things, each quick key assigns the selected one to its slot. */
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

/** The same as a list, for pads and touch. */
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
      <KeyButton does="quick" disabled={!props.thing} label={t('quick.lay')} onPress={choose} />
    </>
  );
}
