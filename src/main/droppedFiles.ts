/** Handles files dropped onto the game. By default a browser would open them and leave the game. */

import { addDroppedFiles } from '../ui/settings/addFiles';

const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') ?? false;

export function acceptDroppedFiles(): void {
  addEventListener('dragover', (event) => {
    if (hasFiles(event)) event.preventDefault();
  });
  addEventListener('drop', (event) => {
    // An open window may have handled them.
    if (event.defaultPrevented || !hasFiles(event)) return;
    event.preventDefault();
    addDroppedFiles([...(event.dataTransfer?.files ?? [])]).catch((error: unknown) =>
      console.error('[packs] dropped files cannot be taken:', error),
    );
  });
}
