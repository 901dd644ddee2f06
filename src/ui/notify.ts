/** How the game tells the player things: a line on the HUD, or a box that waits for an answer. */

import { Emitter } from '../core/emitter';

export interface MessageBoxOptions {
  /** Labels of the buttons, in order; without any, the box closes with a press. */
  readonly buttons?: readonly string[];
  readonly title?: string;
}

export interface MessageBoxRequest extends MessageBoxOptions {
  readonly rows: readonly string[];
  /** The button's place in the list, or -1 for a box that was closed. */
  answer(button: number): void;
}

/** Shows message boxes; false when there is nowhere to show one. */
export type BoxPresenter = (request: MessageBoxRequest) => boolean;

const hudLines = new Emitter<[text: string]>();
let presenter: BoxPresenter | undefined;

/** A text or a list of texts as the rows of a message. */
export function toRows(text: string | readonly string[]): readonly string[] {
  return typeof text === 'string' ? text.split('\n') : text;
}

/** Shows a line of text on the HUD for a while. */
export function hudText(text: string): void {
  hudLines.emit(text);
}

/** As `hudText`; the name by which scenes are handed it. */
export const say = hudText;

export const onHudText = (show: (text: string) => void): (() => void) => hudLines.on(show);

/** Answers the button that the player chose; a box that cannot be shown becomes a line on the HUD. */
export function messageBox(
  text: string | readonly string[],
  options: MessageBoxOptions = {},
): Promise<number> {
  const rows = toRows(text);
  return new Promise((answer) => {
    if (presenter?.({ ...options, rows, answer })) return;
    hudText(rows.join(' '));
    answer(-1);
  });
}

export function registerPresenter(show: BoxPresenter): () => void {
  presenter = show;
  return () => {
    if (presenter === show) presenter = undefined;
  };
}
