/** Files that are dropped onto the game: a browser would leave it and show them instead. */

const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer?.types.includes('Files') ?? false;

export function acceptDroppedFiles(): void {
  addEventListener('dragover', (event) => {
    if (hasFiles(event)) event.preventDefault();
  });
  addEventListener('drop', (event) => {
    // A window may have taken them.
    if (event.defaultPrevented || !hasFiles(event)) return;
    event.preventDefault();
    const files = [...(event.dataTransfer?.files ?? [])];
    import('../ui/settings/takenFiles').then(
      ({ takeDropped }) => takeDropped(files),
      (error: unknown) => console.error('[packs] dropped files cannot be taken:', error),
    );
  });
}
