/** How the game tells the player things: a line on the HUD, or a box that waits for an answer. */

import { Emitter } from '../core/emitter';

export interface MessageBoxOptions {
  /** Labels of the buttons, in order; without any, the box closes with a press. */
  readonly buttons?: readonly string[];
  readonly title?: string;
  /** The first button destroys something: the last one, which does nothing, has the light at first. */
  readonly destroys?: boolean;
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

/** A message box that was shown. Awaited, it is the button that the player chose. */
export interface MessageBoxHandle extends Promise<number> {
  /** Shows more when this box is closed; calls chain. */
  addNext(text: string | readonly string[]): MessageBoxHandle;
  /** Whether the player has closed the box and all that follow it. */
  readonly done: boolean;
  /** Whether there was a place to show it. */
  readonly mounted: boolean;
}

/** Shows a box over the game. One that cannot be shown becomes a line on the HUD, and is done at once. */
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
    hudText(rows.join(' '));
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
