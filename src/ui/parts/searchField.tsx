/** Searches a window's list. Letters typed in the window are written here, too: see `uiKeys`. */
export function SearchField(props: {
  readonly label: string;
  readonly words: string;
  onInput(words: string): void;
  /** Takes the first hit. */
  onEnter?(field: HTMLInputElement): void;
}) {
  const { label, words, onInput, onEnter } = props;
  return (
    <input
      class="choosable field"
      type="search"
      placeholder={label}
      aria-label={label}
      value={words}
      onInput={(event) => onInput(event.currentTarget.value)}
      onKeyDown={(event) => {
        if (event.code !== 'Enter' || event.isComposing || !onEnter) return;
        // Otherwise the key would also press what has the focus afterwards.
        event.preventDefault();
        onEnter(event.currentTarget);
      }}
    />
  );
}
