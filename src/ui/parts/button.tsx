import type { ComponentChildren } from 'preact';

export interface ButtonProps {
  readonly onPress: () => void;
  /** The window's main button, drawn as a seal. */
  readonly main?: boolean;
  readonly disabled?: boolean;
  /** Also triggered by Enter in any field or slider of its form. */
  readonly submits?: boolean;
  /** Has the focus when its window opens. */
  readonly first?: boolean;
  readonly label?: string;
  /** The tooltip. */
  readonly title?: string | undefined;
  readonly children: ComponentChildren;
}

export function Button({ onPress, main, submits, disabled, first, label, title, children }: ButtonProps) {
  return (
    <button
      type={submits ? 'submit' : 'button'}
      class={`choosable button${main ? ' main' : ''}`}
      onClick={onPress}
      disabled={disabled}
      data-first={first ? '' : undefined}
      aria-label={label}
      title={title}
    >
      {children}
    </button>
  );
}
