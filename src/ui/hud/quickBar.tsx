/** The quick slots over the world: a row above the bars, or a diamond with what the player holds. */

import { signal } from '@preact/signals';
import { render } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { isSpell } from '../../rules/character/quickSlots';
import type { SpellRecord } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { CROSSBAR, input } from '../../systems/input/input';
import { getPref, type UiPrefs, watchPref } from '../../systems/settings/uiPrefs';
import { ItemPicture } from '../inventory/itemRow';
import { spellGlyph } from './effectIcons';
import { glyphPainters } from './glyphs';
import { quickAction } from './quickKeys';
import './quickBar.css';

export interface QuickView {
  /** The slot's index for touch; null if it is only shown. */
  readonly slot: number | null;
  /**
   * An empty string draws no key label.
   */
  readonly key: string;
  readonly thing: ItemRecord | SpellRecord | null;
  /**
   * Read out as the button's label. The row is hidden while every slot's name is empty.
   */
  readonly name: string;
  /** Items or charges left. */
  readonly left: number | null;
  /** Whether it is held, lit or worn. */
  readonly on: boolean;
  /** It would have no effect now. */
  readonly faint: boolean;
}

export interface QuickBarView {
  /** The pad's arrows and face buttons currently use the slots. */
  readonly crossed: boolean;
  readonly slots: readonly QuickView[];
  readonly hands: readonly [right: QuickView, left: QuickView];
  /** Ammunition of the bow in hand; null without a bow. */
  readonly arrows: { readonly thing: ItemRecord; readonly left: number } | null;
}

/**
 * Side of the canvas in pixels; the drawing scale below follows from it.
 */
const ICON = 48;
/** By element: fire, cold, poison, shock, magic. */
const ELEMENT_INKS = ['#f08a3c', '#9fd8e6', '#9cc86a', '#f0e27a', '#d9c3f5'];

function SpellPicture({ spell }: { readonly spell: SpellRecord }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const glyph = spellGlyph(spell);
  // The canvas keeps its pixels and its context between runs, so each run clears the old glyph
  // first. Without save and restore, the shift and scale would add up with every change of spell.
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context) return;
    context.clearRect(0, 0, ICON, ICON);
    context.save();
    context.translate(ICON / 2, ICON / 2);
    // The painters draw around the origin in units of 48 × 0.82 = 39.36 pixels, so line widths are
    // scaled too.
    context.scale(ICON * 0.82, ICON * 0.82);
    // An element outside the list gets the last ink.
    context.fillStyle = ELEMENT_INKS[spell.element] ?? ELEMENT_INKS[4]!;
    context.strokeStyle = context.fillStyle;
    glyphPainters[glyph](context);
    context.restore();
  }, [glyph, spell.element]);
  return <canvas ref={canvas} width={ICON} height={ICON} class="item-picture" aria-hidden />;
}

export function QuickPicture({ thing }: { readonly thing: ItemRecord | SpellRecord | null }) {
  if (!thing) return <span class="item-picture" />;
  return isSpell(thing) ? <SpellPicture spell={thing} /> : <ItemPicture item={thing} />;
}

function Slot({ view }: { readonly view: QuickView }) {
  const { slot, key, thing, name, left, on, faint } = view;
  // Builds the handler for one edge of a touch; mouse and pen are ignored. The test is against
  // null because slot 0 is valid. A cancelled pointer also sends the release, or the action could
  // stay down after an interrupted touch.
  const press =
    (isDown: boolean) =>
    ({ pointerType }: PointerEvent) =>
      slot !== null && pointerType === 'touch' && input.touch(quickAction(slot), isDown);
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={name}
      class={`quick-slot${on ? ' on' : ''}${faint ? ' faint' : ''}`}
      onPointerDown={press(true)}
      onPointerUp={press(false)}
      onPointerCancel={press(false)}
    >
      <QuickPicture thing={thing} />
      {key && <i>{key}</i>}
      {left !== null && <b>{left}</b>}
    </button>
  );
}

/** The slots, arranged like the pad's buttons. */
function Crossbar({ slots }: { readonly slots: readonly QuickView[] }) {
  // `slots` must hold an entry for each code in `CROSSBAR`, in the same order. The key is blanked
  // because the position already tells which button it is.
  return (
    <div class="quick-cross">
      {CROSSBAR.map((code, slot) => (
        <Slot key={code} view={{ ...slots[slot]!, key: '' }} />
      ))}
    </div>
  );
}

/**
 * The crossbar goes before the chosen form: it appears even with 'off', and the ammunition is then
 * not drawn.
 */
function Shown({ view, form }: { readonly view: QuickBarView; readonly form: UiPrefs['quickSlots'] }) {
  const { crossed, slots, hands, arrows } = view;
  if (crossed) return <Crossbar slots={slots} />;
  // The diamond takes four views: right hand, left hand, slot 0 and slot 1. Any other form takes
  // the full row as soon as one slot has a name, with empty slots kept so that the others stay in
  // place.
  const shown =
    form === 'diamond' ? [...hands, ...slots.slice(0, 2)] : slots.some(({ name }) => name) ? slots : [];
  return (
    <>
      {form !== 'off' && shown.length > 0 && (
        <div class={`quick-${form}`}>
          {shown.map((slot, place) => (
            <Slot key={place} view={slot} />
          ))}
        </div>
      )}
      {arrows !== null && (
        <p class={arrows.left === 0 ? 'quick-arrows faint' : 'quick-arrows'}>
          <ItemPicture item={arrows.thing} />
          {arrows.left}
        </p>
      )}
    </>
  );
}

/**
 * Renders once and then redraws through two signals, one for the view and one for the player's
 * chosen form. Nothing is drawn until the first `update`.
 */
export class QuickBar {
  readonly #view = signal<QuickBarView | null>(null);
  readonly #form = signal(getPref('quickSlots'));
  readonly #element = document.createElement('div');
  readonly #stop: () => void;
  #shown = '';

  constructor(stage: HTMLElement) {
    this.#element.classList.add('skin', 'hud', 'quick');
    stage.append(this.#element);
    // A changed preference redraws by itself, without waiting for a different view.
    this.#stop = watchPref('quickSlots', (form) => (this.#form.value = form));
    const Bar = () => this.#view.value && <Shown view={this.#view.value} form={this.#form.value} />;
    render(<Bar />, this.#element);
  }

  /** Redraws only if something has changed. */
  update(view: QuickBarView): void {
    // The records in `thing` are left out of the comparison, so a change inside one redraws only
    // if a name, count, key or flag changes with it. An arrow count going from 12 to 11 is enough.
    const brief = JSON.stringify(view, (key, value) => (key === 'thing' ? undefined : value));
    if (brief === this.#shown) return;
    this.#shown = brief;
    // A signal ignores the same reference, so the caller must pass a new object instead of
    // altering the last one.
    this.#view.value = view;
  }

  /**
   * Rendering null unmounts the components before their root leaves the page, and the preference
   * no longer calls back.
   */
  end(): void {
    this.#stop();
    render(null, this.#element);
    this.#element.remove();
  }
}
