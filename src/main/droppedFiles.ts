/** Files that are dropped onto the game: a browser would leave it and show them instead. */

import { takeDropped } from '../ui/settings/takenFiles';

const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') ?? false;

export function acceptDroppedFiles(): void {
  addEventListener('dragover', (event) => {
    if (hasFiles(event)) event.preventDefault();
  });
  addEventListener('drop', (event) => {
    // A window may have taken them.
    if (event.defaultPrevented || !hasFiles(event)) return;
    event.preventDefault();
    takeDropped([...(event.dataTransfer?.files ?? [])]).catch((error: unknown) =>
      console.error('[packs] dropped files cannot be taken:', error),
    );
  });
}
