/*
 * Shows a question with buttons in its own layer and settles with the position of the chosen one.
 * A button's place in `box.buttons` is its id, so `defaultId` and `cancelId` refer to the same
 * order.
 */
import type { MessageBox } from '../../runtime';
import { openLayer } from './layer';
import { make } from './make';

/** Resolves with the button's index. */
export function messageBox(box: MessageBox): Promise<number> {
  return new Promise((resolve) => {
    const answer = (id: number) => {
      layer.close();
      resolve(id);
    };
    // Cancelling the layer counts as an answer, so the promise also settles when no button was
    // pressed.
    const layer = openLayer('dialog', () => answer(box.cancelId));
    const { doc } = layer;
    const buttons = box.buttons.map((label, id) => {
      const button = make(doc, 'button', { class: id === box.defaultId ? 'primary' : '' }, label);
      button.addEventListener('click', () => answer(id));
      return button;
    });
    const attributes = {
      class: `box ${box.type}`,
      role: 'alertdialog',
      'aria-labelledby': 'message',
      'aria-describedby': 'detail',
    };
    doc.body.append(
      make(
        doc,
        'section',
        attributes,
        make(doc, 'h1', { id: 'message' }, box.message),
        make(doc, 'p', { id: 'detail' }, box.detail),
        make(doc, 'footer', {}, ...buttons),
      ),
    );
    buttons[box.defaultId]?.focus({ focusVisible: true } as FocusOptions);
  });
}
