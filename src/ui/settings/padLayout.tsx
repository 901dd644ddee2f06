/** The function of each pad button, in the pad's order, and a reset to the defaults. */

import { useState } from 'preact/hooks';
import { ACTIONS, DEFAULT_KEYS } from '../../systems/input/actions';
import { type Bindings, readBindings, storeBindings } from '../../systems/input/bindings';
import { actionName, buttonText } from '../../systems/input/controlsConfig';
import { listText } from '../../text/textManager';
import { Button } from '../parts/button';
import { padGlyph, stickGlyph } from '../parts/padGlyphsHD';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showControls } from './enhancedControls';

/**
 * The codes `Pad0` to `Pad15`, in the order of the rows. They must be spelled as in the bindings,
 * since deedsOf compares them as text.
 */
const BUTTONS = Array.from({ length: 16 }, (_, button) => `Pad${button}`);

/** Moving a stick has a fixed function. */
const STICKS = [
  ['L', 'menu.pad.walk'],
  ['R', 'menu.pad.look'],
] as const;

/** Restores the default pad buttons. Keys and mouse buttons keep their bindings. */
function resetPad(): void {
  // The whole set of bindings is stored again, so the current ones are read first. For each action
  // the old binding is spread before `pad` is set; the other way round, the old button would
  // overwrite the default.
  const bindings = readBindings();
  storeBindings(
    Object.fromEntries(
      ACTIONS.map((action) => [action, { ...bindings[action], pad: DEFAULT_KEYS[action].pad }]),
    ) as Bindings,
  );
}

function PadLayout({ close }: { close(): void }) {
  // The number itself is not used. The bindings are read afresh at each render and are not held in
  // state, so raising it is what makes the window show them after a reset.
  const [, setEdits] = useState(0);
  const bindings = readBindings();
  // A button may serve several actions, and all of them are listed. One without any shows a dash.
  const deedsOf = (code: string) => ACTIONS.filter((action) => bindings[action].pad === code).map(actionName);
  return (
    <Window
      title={t('menu.pad.layout')}
      size="small"
      onClose={close}
      footer={
        <>
          <Button
            onPress={() => {
              // Closes first, because nothing here listens for bindings that are changed in the
              // controls window.
              close();
              showControls();
            }}
          >
            {t('menu.pad.bindings')}
          </Button>
          <Button
            onPress={() => {
              resetPad();
              setEdits((edits) => edits + 1);
            }}
          >
            {t('menu.pad.reset')}
          </Button>
        </>
      }
    >
      {STICKS.map(([side, deed]) => (
        <div key={side} class="row">
          <span class="label">
            <kbd class="key">{stickGlyph(side)}</kbd>
          </span>
          <span class="value">{t(deed)}</span>
        </div>
      ))}
      {BUTTONS.map((code) => (
        <div key={code} class="row">
          <span class="label">
            <kbd class="key">{padGlyph(code) ?? buttonText(code)}</kbd>
          </span>
          <span class="value">{listText(deedsOf(code)) || '–'}</span>
        </div>
      ))}
    </Window>
  );
}

export const showPadLayout = (): (() => void) => showWindow((close) => <PadLayout close={close} />);
