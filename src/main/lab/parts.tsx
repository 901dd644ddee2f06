/** Every component of the enhanced skin on one page: a reference for building windows. */

import { useSignal } from '@preact/signals';
import { queryParam, reportLoaded } from '../../systems/pageReport';
import { messageBox } from '../../ui/notify';
import { Button } from '../../ui/parts/button';
import { ChoiceRow } from '../../ui/parts/choiceRow';
import { ActionPrompt } from '../../ui/parts/keyPrompt';
import { attachMessageBoxes } from '../../ui/parts/messageBox';
import { Bar, Card, Cards, Tooltip } from '../../ui/parts/pieces';
import { ActionRow, Section, SliderRow, SwitchRow } from '../../ui/parts/rows';
import { Window } from '../../ui/parts/window';
import { showWindow } from '../../ui/parts/windowStack';

/**
 * Opens a single window with sample parts sorted into tabs, each filled by a component of its own.
 * `show` attaches the message boxes and opens the window, and `Parts` renders only the component
 * of the active tab. The sample values live in signals inside those components, so changing tabs
 * resets them. Nothing here is stored or acts on a game.
 */
const TABS = [
  { id: 'rows', label: 'Rows' },
  { id: 'cards', label: 'Cards' },
  { id: 'words', label: 'Words' },
] as const;
/**
 * Follows from `TABS`. A new tab needs an entry there and a line in `Parts` that renders its
 * content.
 */
type TabId = (typeof TABS)[number]['id'];

function Parts({ close }: { readonly close: () => void }) {
  // The query value is taken as it is. With `tab=box` none of the three contents matches, so the
  // window stays empty behind the message box that `show` opens.
  const tab = useSignal<TabId>((queryParam('tab') as TabId | null) ?? 'rows');
  return (
    <Window
      title="The parts of a window"
      size="large"
      onClose={close}
      tabs={{ list: TABS, active: tab.value, onSelect: (id) => (tab.value = id) }}
      footer={
        <>
          <ActionPrompt action="activate" label="Take" />
          <ActionPrompt action="readyWeapon" label="Ready" />
        </>
      }
    >
      {tab.value === 'rows' && <Rows />}
      {tab.value === 'cards' && <SomeCards />}
      {tab.value === 'words' && <Words />}
    </Window>
  );
}

function Rows() {
  // Each row only displays the value it is given. Its `onChange` writes to the signal, and reading
  // the signal here renders the row again with the new value.
  const volume = useSignal(0.6);
  const on = useSignal(true);
  const grass = useSignal<'full' | 'half' | 'quarter'>('half');
  // A choice may be a number as well as a string: the choices further down are the numbers 1 to 6,
  // each with a label made from it.
  const far = useSignal(4);
  return (
    <>
      <Section title="Section" />
      <SliderRow
        label="SliderRow"
        note="Left and right change it; so do the mouse and the pad."
        value={volume.value}
        min={0}
        max={1}
        step={0.05}
        text={`${Math.round(volume.value * 100)}%`}
        onChange={(value) => (volume.value = value)}
      />
      <SwitchRow
        label="SwitchRow"
        note="A press turns it."
        on={on.value}
        onChange={(now) => (on.value = now)}
      />
      <ChoiceRow
        label="ChoiceRow"
        value={grass.value}
        choices={[
          { value: 'full', label: 'Full' },
          { value: 'half', label: 'Half' },
          { value: 'quarter', label: 'Quarter' },
        ]}
        onChange={(value) => (grass.value = value)}
      />
      <ChoiceRow
        label="ChoiceRow with many choices"
        value={far.value}
        choices={[1, 2, 3, 4, 5, 6].map((value) => ({ value, label: `${value} squares` }))}
        onChange={(value) => (far.value = value)}
      />
      <Section title="Another section" />
      <ActionRow label="ActionRow" note="Does something at once." value="12 gold" onPress={() => {}} />
      <ActionRow label="One that cannot be pressed" disabled onPress={() => {}} />
    </>
  );
}

/**
 * The three bars stand at 70, 50 and 30 of 100. The kind of a bar is picked by the index of its
 * name, so both lists must keep the same order and length. The tooltip wraps a whole card, which
 * shows that it can go around another part.
 */
function SomeCards() {
  return (
    <Cards width={13}>
      {['Health', 'Fatigue', 'Magic'].map((name, index) => (
        <Card key={name} title={name} onPress={() => {}}>
          <Bar
            label={name}
            value={70 - index * 20}
            max={100}
            kind={(['health', 'fatigue', 'magic'] as const)[index]!}
          />
          <p>A Card with a Bar in it.</p>
        </Card>
      ))}
      <Tooltip tip="A Tooltip tells more about what has the light.">
        <Card title="Tooltip" onPress={() => {}}>
          <p>Point at me.</p>
        </Card>
      </Tooltip>
    </Cards>
  );
}

function Words() {
  // The signal itself is put into the paragraph below, not its value, so a new answer changes just
  // that text.
  const answer = useSignal('');
  // The promise settles once the box is answered, so the text appears only after the choice. Until
  // then the previous answer stays.
  const ask = async () => {
    const chosen = await messageBox('Leave the lamp burning?', { title: 'The lamp', buttons: ['Yes', 'No'] });
    answer.value = `You chose ${chosen}.`;
  };
  return (
    <>
      <p class="message">Buttons, and a messageBox that asks.</p>
      <div class="buttons" style={{ margin: '1rem 0' }}>
        <Button main onPress={ask}>
          Ask me
        </Button>
        <Button onPress={() => {}}>Another</Button>
        <Button disabled onPress={() => {}}>
          Not now
        </Button>
      </div>
      <input class="field" placeholder="A field to write in" />
      <p>{answer}</p>
    </>
  );
}

export function show(): void {
  // Has to come before any message box is asked for, be it by the query below or by the button in
  // `Words`.
  attachMessageBoxes();
  // The window stack supplies `close`, which reaches the window as its `onClose`.
  showWindow((close) => <Parts close={close} />);
  // Opened after the window, so that the box is asked on top of it. The answer is not used.
  if (queryParam('tab') === 'box')
    void messageBox('Leave the lamp burning?', { title: 'The lamp', buttons: ['Yes', 'No'] });
  // Waits for the fonts and then for an animation frame, so that the components have time to
  // render. The inner arrow function keeps the frame's timestamp from being passed to
  // `reportLoaded` as an argument.
  void document.fonts.ready.then(() => requestAnimationFrame(() => reportLoaded()));
}
