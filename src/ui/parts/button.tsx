import type { ComponentChildren } from 'preact';

export interface ButtonProps {
  readonly onPress: () => void;
  /** The window's main button, drawn as a seal. */
  readonly main?: boolean;
  readonly disabled?: boolean;
  /** Keeps the focus while it is disabled: another Enter must not press the control beside it. */
  readonly keepsFocus?: boolean;
  /** Also triggered by Enter in any field or slider of its form. */
  readonly submits?: boolean;
  /** Has the focus when its window opens. */
  readonly first?: boolean;
  /** It confirms the press before, or appears where another control was: only a separate press counts. */
  readonly ignoresDoublePress?: boolean;
  readonly label?: string;
  /** The tooltip. */
  readonly title?: string | undefined;
  readonly children: ComponentChildren;
}

export function Button(props: ButtonProps) {
  const {
    onPress,
    main,
    submits,
    disabled = false,
    keepsFocus = false,
    first,
    ignoresDoublePress,
    label,
    title,
    children,
  } = props;
  return (
    <button
      type={submits ? 'submit' : 'button'}
      class={`choosable button${main ? ' main' : ''}`}
      onClick={disabled ? undefined : onPress}
      disabled={disabled && !keepsFocus}
      aria-disabled={disabled && keepsFocus ? true : undefined}
      data-first={first ? '' : undefined}
      data-ignores-double-press={ignoresDoublePress ? '' : undefined}
      aria-label={label}
      title={title}
    >
      {children}
    </button>
  );
}
