/** Rows of a settings list: a label, a note and a control. All work by mouse, keys and pad. */

import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { t } from '../words';
import { vars } from './vars';

export interface RowProps {
  readonly label: string;
  readonly note?: string | undefined;
  readonly disabled?: boolean;
}

export function RowText({ label, note }: RowProps) {
  return (
    <>
      <span class="label">{label}</span>
      {note && <span class="note">{note}</span>}
    </>
  );
}

/** A row that works as a button; `value` is shown at the right. */
export function ActionRow(
  props: RowProps & {
    readonly value?: ComponentChildren;
    /** Marks that it leads to another window. */
    readonly opens?: boolean;
    readonly first?: boolean;
    /** As for a `Button`. */
    readonly ignoresDoublePress?: boolean;
    readonly title?: string | undefined;
    onPress(): void;
  },
) {
  return (
    <button
      type="button"
      class="choosable row"
      title={props.title}
      disabled={props.disabled}
      data-first={props.first ? '' : undefined}
      data-ignores-double-press={props.ignoresDoublePress ? '' : undefined}
      onClick={props.onPress}
    >
      <RowText {...props} />
      {(props.value !== undefined || props.opens) && (
        <span class="value">
          {props.value}
          {props.opens && ' ›'}
        </span>
      )}
    </button>
  );
}

export function SwitchRow(props: RowProps & { readonly on: boolean; onChange(on: boolean): void }) {
  const { on, onChange } = props;
  return (
    <button
      type="button"
      class="choosable row"
      role="switch"
      aria-checked={on}
      disabled={props.disabled}
      onClick={() => onChange(!on)}
    >
      <RowText {...props} />
      <span class="value" title={t(on ? 'menu.toggle.on' : 'menu.toggle.off')}>
        <i class="switch" />
      </span>
    </button>
  );
}

export interface SliderRowProps extends RowProps {
  readonly value: number;
  readonly min: number;
  readonly max: number;
  readonly step: number;
  /** The value as displayed. */
  readonly text: string;
  onChange(value: number): void;
}

export function SliderRow(props: SliderRowProps) {
  const { value, min, max, step, text, label, onChange } = props;
  const share = ((value - min) / (max - min)) * 100;
  return (
    <label class="choosable row">
      <RowText {...props} />
      <span class="value range">
        <input
          type="range"
          {...{ value, min, max, step }}
          disabled={props.disabled}
          aria-label={label}
          aria-valuetext={text}
          style={vars({ '--share': share })}
          onInput={(event) => onChange(event.currentTarget.valueAsNumber)}
        />
        <output>{text}</output>
      </span>
    </label>
  );
}

/** A whole number to type. An empty field counts as 0. */
export function NumberRow(props: {
  readonly label: string;
  readonly value: number;
  readonly digits: number;
  onChange(value: number): void;
}) {
  return (
    <label class="choosable row">
      <span class="label">{props.label}</span>
      <input
        type="text"
        class="field"
        inputMode="numeric"
        maxLength={props.digits}
        value={props.value || ''}
        onInput={(event) => props.onChange(Number(event.currentTarget.value.replace(/\D/g, '')))}
      />
    </label>
  );
}

export interface StepRowProps extends RowProps {
  readonly value: ComponentChildren;
  /** The value for screen readers. */
  readonly text: string;
  /** Also called if the value cannot change; the owner must refuse. */
  onStep(by: 1 | -1): void;
}

/** A value that changes by one, such as points to spend or an amount. */
export function StepRow({ value, text, onStep, ...row }: StepRowProps) {
  return (
    <label class="choosable row">
      <RowText {...row} />
      <span class="value steps">
        <span title={t('menu.settings.less', { name: row.label })}>−</span>
        <output>{value}</output>
        <span title={t('menu.settings.more', { name: row.label })}>+</span>
        <input
          type="range"
          min={-1}
          max={1}
          step={1}
          value={0}
          disabled={row.disabled}
          aria-label={row.label}
          aria-valuetext={text}
          onInput={(event) => {
            const by = event.currentTarget.valueAsNumber;
            // The slider is reset to its middle, so that it can always move up and down.
            event.currentTarget.value = '0';
            if (by === 1 || by === -1) onStep(by);
          }}
        />
      </span>
    </label>
  );
}

/** Rows that are hidden until the player opens them. */
export function FoldedRows(props: { readonly label: string; readonly children: ComponentChildren }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <ActionRow label={props.label} value={isOpen ? '▾' : '▸'} onPress={() => setOpen(!isOpen)} />
      {isOpen && props.children}
    </>
  );
}

/** A heading between rows. */
export function Section({ title }: { readonly title: string }) {
  return <h3 class="section">{title}</h3>;
}
