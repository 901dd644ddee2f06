/** Messages to the player: lines on the HUD, and boxes that wait for an answer. */

import { Emitter } from '../core/emitter';
import type { Portrait } from '../life/towns/resident';
import { sentences } from '../text/compose';
import { announce } from './announce';

export interface MessageBoxOptions {
  /** Button labels in order. Without any, a press closes the box. */
  readonly buttons?: readonly string[];
  readonly title?: string;
  /** The face of the person who says it. */
  readonly face?: Portrait;
  /** The first button destroys something, so the last one, which does nothing, has the focus. */
  readonly destroys?: boolean;
  /** Every answer has a result, so that leaving the box is none. */
  readonly mustChoose?: boolean;
}

export interface MessageBoxRequest extends MessageBoxOptions {
  readonly rows: readonly string[];
  /** Called with the button's index, or -1 if the box was closed. */
  answer(button: number): void;
}

/** Shows message boxes. Returns false if it cannot show one now. */
export type BoxPresenter = (request: MessageBoxRequest) => boolean;

const hudLines = new Emitter<[text: string]>();
let presenter: BoxPresenter | undefined;

/** A text's lines as rows of a message. */
export function toRows(text: string | readonly string[]): readonly string[] {
  return typeof text === 'string' ? text.split('\n') : text;
}

/** Shows a line of text on the HUD for a while. */
export function hudText(text: string): void {
  hudLines.emit(text);
  announce(text);
}

/** Alias of `hudText` for scenes. */
export const say = hudText;

export const onHudText = (show: (text: string) => void): (() => void) => hudLines.on(show);

/** An open message box. Await it for the index of the chosen button. */
export interface MessageBoxHandle extends Promise<number> {
  /** Shows another box after this one. Calls can be chained. */
  addNext(text: string | readonly string[]): MessageBoxHandle;
  /** Whether this box and all that follow it have been closed. */
  readonly done: boolean;
  /** False if the box could not be shown. */
  readonly mounted: boolean;
}

/**
 * Shows a message box over the game. If that is not possible, the text becomes a line on the HUD, and the box
 * counts as closed.
 */
export function messageBox(
  text: string | readonly string[],
  options: MessageBoxOptions = {},
): MessageBoxHandle {
  const next: (readonly string[])[] = [];
  let done = false;
  let mounted = false;
  const present = (
    rows: readonly string[],
    own: MessageBoxOptions,
    answer: (button: number) => void,
  ): boolean => {
    const close = (button: number) => {
      answer(button);
      const more = next.shift();
      if (!more || !present(more, {}, () => {})) done = true;
    };
    return presenter?.({ ...own, rows, answer: close }) ?? false;
  };
  const answered = new Promise<number>((answer) => {
    const rows = toRows(text);
    mounted = present(rows, options, answer);
    if (mounted) return;
    done = true;
    hudText(sentences(...rows));
    answer(-1);
  });
  const handle: MessageBoxHandle = Object.defineProperties(answered as MessageBoxHandle, {
    done: { get: () => done },
    mounted: { value: mounted },
    addNext: {
      value: (more: string | readonly string[]) => {
        if (mounted && !done) next.push(toRows(more));
        return handle;
      },
    },
  });
  return handle;
}

export function registerPresenter(show: BoxPresenter): () => void {
  presenter = show;
  return () => {
    if (presenter === show) presenter = undefined;
  };
}
