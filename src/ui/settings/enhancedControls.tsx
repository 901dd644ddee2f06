/** The controls screen: shows and changes the keys, mouse buttons and pad buttons of all actions. */

import { signal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import {
  ACTION_GROUPS,
  type Action,
  type ActionGroup,
  DEFAULT_KEYS,
  type KeyCode,
} from '../../systems/input/actions';
import { bindingsChanged, readKeys, SLOTS, type Slot } from '../../systems/input/bindings';
import {
  actionName,
  type BindingHolder,
  buttonText,
  FIXED_KEY_ROWS,
  keybindCarryNotes,
  replacePromptRows,
  shortcutKeyText,
} from '../../systems/input/controlsConfig';
import {
  applyUnsavedKeybinds,
  bindingHolders,
  canShareKey,
  createUnsavedKeybinds,
  setUnsavedBinding,
  stagedDefaults,
  stageReplace,
  stageShare,
  type UnsavedKeybinds,
} from '../../systems/input/unsavedKeybinds';
import { SHOWN_WINDOW_KEYS, WINDOW_KEYS } from '../../systems/input/windowKeys';
import {
  clashesWithAction,
  type FeatureKey,
  featureName,
  featuresWith,
  freeFeatureKeys,
  resetFeatureKeys,
} from '../../systems/settings/featureKeys';
import { withMore } from '../../text/compose';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { KeyPrompt } from '../parts/keyPrompt';
import { padGlyph } from '../parts/padGlyphsHD';
import { Section } from '../parts/rows';
import { captureKey } from '../parts/uiKeys';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { FeatureKeys } from './modRows';

/**
 * The question that is open in a message box. It carries all that is needed to carry out the
 * answer, so `resolveKeyPrompt` takes nothing but the answer.
 */
type Prompt =
  | {
      readonly kind: 'replace';
      readonly action: Action;
      readonly code: KeyCode;
      /**
       * The bindings that have this key now; they are handed to `stageReplace` if the player takes
       * it.
       */
      readonly holders: readonly BindingHolder[];
      /**
       * Only features whose use of the key clashes with the action.
       */
      readonly features: readonly FeatureKey[];
    }
  | { readonly kind: 'defaults' };

/**
 * Shared by all cells and changed in place, which signals cannot notice; whoever changes it must
 * also raise `edits`.
 */
let unsaved: UnsavedKeybinds = createUnsavedKeybinds();
let prompt: Prompt | undefined;
/** Incremented with every unsaved edit, to redraw the rows. */
const edits = signal(0);
/**
 * The cell that waits for a key. A single value, so arming another cell ends the waiting look of
 * the first.
 */
const armed = signal<{ readonly action: Action; readonly slot: Slot } | undefined>(undefined);

/**
 * A single clashing feature rules out sharing; otherwise `canShareKey` decides from the actions
 * that hold the key.
 */
const mayBeShared = ({ action, holders, features }: Prompt & { readonly kind: 'replace' }): boolean =>
  features.length === 0 && canShareKey(action, holders);

/** Answers the open question about a key in use: take it, share it, or cancel. */
export function resolveKeyPrompt(answer: boolean | 'share'): void {
  const asked = prompt;
  // Cleared before the answer is handled, so a second answer to the same question finds nothing to
  // change.
  prompt = undefined;
  if (asked?.kind === 'replace') {
    const { action, code, holders, features } = asked;
    // Compared with true itself, because 'share' is truthy as well and would otherwise replace the
    // key.
    if (answer === true) {
      stageReplace(unsaved, action, code, holders);
      // Features keep their keys apart from `unsaved`, so they have to give up the key in a step
      // of their own.
      freeFeatureKeys(features);
    } else if (answer === 'share' && mayBeShared(asked)) stageShare(unsaved, action, code);
  } else if (asked?.kind === 'defaults' && answer === true) {
    // The defaults come back as a new object, which takes the place of the old one. The keys of
    // features are reset separately.
    unsaved = stagedDefaults(unsaved);
    resetFeatureKeys();
  }
  refresh();
}

/**
 * Every edit ends here: the bindings are applied first, then the counter makes the cells read
 * `unsaved` again.
 */
function refresh(): void {
  applyUnsavedKeybinds(unsaved);
  edits.value++;
}

/**
 * Gives a free key to the slot at once. If actions or clashing features hold the key, it asks
 * first and leaves the change to `resolveKeyPrompt`.
 */
async function bind(action: Action, slot: Slot, code: KeyCode): Promise<void> {
  // The slot already has this key.
  if (unsaved.bindings[action][slot] === code) return;
  // True for the pad as well as for the primary slot. `stageReplace` and `stageShare` are given no
  // slot, so this has to be set before the question is put; its text depends on it too.
  unsaved.usingPrimary = slot !== 'secondary';
  const holders = bindingHolders(unsaved, code);
  const features = featuresWith(code).filter((key) => clashesWithAction(key, action));
  if (holders.length === 0 && features.length === 0) {
    setUnsavedBinding(unsaved, action, slot, code);
    refresh();
    return;
  }
  prompt = { kind: 'replace', action, code, holders, features };
  // The buttons are made from this list, so the index of the chosen one leads back to the answer.
  // Index 1 is 'share' when sharing is possible, and otherwise false.
  const answers = [true, ...(mayBeShared(prompt) ? (['share'] as const) : []), false] as const;
  const labels = { true: 'keys.replace', share: 'keys.share', false: 'keys.cancel' } as const;
  const names = features.map(featureName);
  const chosen = await messageBox(replacePromptRows(action, code, holders, unsaved.usingPrimary, names), {
    title: actionName(action),
    buttons: answers.map((answer) => t(labels[`${answer}`])),
  });
  // A result that matches no button counts as cancel.
  resolveKeyPrompt(answers[chosen] ?? false);
}

/**
 * Makes the cell wait and takes the next key or pad button, depending on the slot.
 */
function arm(action: Action, slot: Slot): void {
  armed.value = { action, slot };
  const take = (code: KeyCode | null) => {
    // Ends the waiting first, so the cell shows its key again while `bind` may be asking a
    // question. Null means that no key was chosen, and the binding stays.
    armed.value = undefined;
    if (code !== null) void bind(action, slot, code);
  };
  // Otherwise Escape could never be assigned to the menu again.
  captureKey(slot === 'pad' ? 'pad' : 'keys', take, DEFAULT_KEYS[action][slot] === 'Escape');
}

function KeyCell({ action, slot }: { readonly action: Action; readonly slot: Slot }) {
  // Reading the counter subscribes the cell to it; `unsaved` is a plain object and would not cause
  // a redraw.
  void edits.value;
  const code = unsaved.bindings[action][slot];
  const waits = armed.value?.action === action && armed.value.slot === slot;
  // Delete empties the focused slot without a question, since a key that is given up cannot clash
  // with anything.
  const clear = (event: KeyboardEvent) => {
    if (event.code !== 'Delete') return;
    setUnsavedBinding(unsaved, action, slot, null);
    refresh();
  };
  return (
    <button
      type="button"
      class={`choosable binding${waits ? ' armed' : ''}`}
      aria-label={withMore(actionName(action), t(`keys.column.${slot}`))}
      onClick={() => arm(action, slot)}
      onKeyDown={clear}
    >
      {waits ? t('keys.press') : code ? <kbd class="key">{padGlyph(code) ?? buttonText(code)}</kbd> : '–'}
    </button>
  );
}

function ControlsWindow({ close }: { close(): void }) {
  // Keys of features, further down, may take a key from an action.
  useEffect(
    () =>
      bindingsChanged.on((bindings) => {
        // These bindings are already in effect, so only the counter is raised; `refresh` would
        // apply them once more.
        unsaved.bindings = bindings;
        edits.value++;
      }),
    [],
  );
  const restore = async () => {
    // Must be set before the answer arrives, because `resolveKeyPrompt` looks here for what was
    // asked and does nothing to the keys without it.
    prompt = { kind: 'defaults' };
    const buttons = [t('menu.settings.restoreYes'), t('keys.cancel')];
    resolveKeyPrompt((await messageBox(t('keys.defaultsAsk'), { title: t('keys.defaults'), buttons })) === 0);
  };
  return (
    <Window
      title={t('keys.title')}
      size="large"
      onClose={close}
      footer={
        <>
          <KeyPrompt does="choose" /> {t('keys.hint.change')} <KeyPrompt does="clear" />{' '}
          {t('keys.hint.clear')} <Button onPress={restore}>{t('keys.defaults')}</Button>
        </>
      }
    >
      {keybindCarryNotes({ lost: readKeys().lost, kept: [] }).map((note) => (
        <p key={note} class="trouble">
          {note}
        </p>
      ))}
      <div class="bindings head">
        <span />
        {SLOTS.map((slot) => (
          <b key={slot}>{t(`keys.column.${slot}`)}</b>
        ))}
      </div>
      <div class="scrolled">
        {(Object.keys(ACTION_GROUPS) as ActionGroup[]).map((group) => (
          <section key={group}>
            <Section title={t(`keys.group.${group}`)} />
            {(Object.keys(ACTION_GROUPS[group]) as Action[]).map((action) => (
              <div key={action} class="bindings">
                <span>{actionName(action)}</span>
                {SLOTS.map((slot) => (
                  <KeyCell key={slot} action={action} slot={slot} />
                ))}
              </div>
            ))}
          </section>
        ))}
        <FeatureKeys />
        <Section title={t('keys.group.inWindows')} />
        {SHOWN_WINDOW_KEYS.map((key) => (
          <div key={key} class="bindings">
            <span>{t(`keys.window.${key}`)}</span>
            <span class="binding">
              <kbd class="key">{buttonText(WINDOW_KEYS[key].code)}</kbd>
            </span>
            <span />
            <span class="binding">
              <kbd class="key">{padGlyph(WINDOW_KEYS[key].pad) ?? buttonText(WINDOW_KEYS[key].pad)}</kbd>
            </span>
          </div>
        ))}
        <Section title={t('keys.group.fixed')} />
        {FIXED_KEY_ROWS.map(({ name, ...shortcut }) => (
          <div key={name} class="bindings">
            <span>{t(name)}</span>
            <span class="binding">
              <kbd class="key">{shortcutKeyText(shortcut)}</kbd>
            </span>
          </div>
        ))}
      </div>
    </Window>
  );
}

export function showControls(): () => void {
  // Starts each opening from a fresh state, before the first cell is drawn from it, so nothing is
  // carried over from the last time.
  unsaved = createUnsavedKeybinds();
  return showWindow((close) => <ControlsWindow close={close} />);
}
