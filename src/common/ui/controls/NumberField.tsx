/*
 * Draws a text input with two step buttons and keeps the number apart from the text being typed.
 * Typing goes through `type`, buttons and arrow keys through `stepBy`, and both end in `set`,
 * which limits, rounds and reports the number. Blur, Enter or a step drops the typed text, so the
 * number shows again.
 */
import { type InputHTMLAttributes, type ReactNode, useRef, useState } from 'react';
import { commonIcons } from '../icons/commonIcons';
import { Icon } from '../icons/Icon';
import classes from './controls.module.css';

export interface NumberFieldProps
  extends Omit<
    InputHTMLAttributes<HTMLInputElement>,
    'value' | 'defaultValue' | 'onChange' | 'min' | 'max' | 'step'
  > {
  value?: number | null;
  defaultValue?: number;
  min?: number;
  max?: number;
  step?: number;
  /** Digits after the point. */
  precision?: number;
  onChange?: (value: number) => void;
  /** Reads what was typed, as the text of a number. */
  parser?: (text: string, input: HTMLInputElement | null) => string;
  upHandler?: ReactNode;
  downHandler?: ReactNode;
}

const numberIn = (text: string) => text.replace(/[^\d.+-]/g, '');

/** A field for a number, with arrows and the arrow keys to step it. Each number that is typed counts at once. */
export function NumberField({
  value,
  defaultValue,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
  step = 1,
  precision,
  onChange,
  parser = numberIn,
  upHandler = <Icon icon={commonIcons.chevronUp} size={12} />,
  downHandler = <Icon icon={commonIcons.chevronDown} size={12} />,
  className = '',
  disabled,
  ...attributes
}: NumberFieldProps) {
  const input = useRef<HTMLInputElement>(null);
  const [own, setOwn] = useState<number | null>(defaultValue ?? null);
  /** What stands in the field while somebody writes there, and the number that it had before. */
  const [typed, setTyped] = useState<{ text: string; before: number | null }>();
  // A given `value` wins over `own`, and null counts as given: it means an empty field.
  const current = value === undefined ? own : value;

  const set = (next: number | null) => {
    if (next === null) return;
    // Steps such as 0.1 add up to more digits than anybody typed.
    next = Number(Math.min(Math.max(next, min), max).toFixed(precision ?? 10));
    // Keeps `onChange` quiet for a step beyond a limit, or for text such as "1.0" where the number
    // is 1 already.
    if (next === current) return;
    setOwn(next);
    onChange?.(next);
  };
  // With a `min` of 10, typing "5" reports 10 while the field goes on showing 5. Text without a
  // finite number, such as a lone "-", goes back to `before`, which stays the same through the
  // whole typing.
  const type = (text: string) => {
    const { before } = typed ?? { before: current };
    setTyped({ text, before });
    const read = parser(text, input.current).trim();
    set(read === '' || !Number.isFinite(Number(read)) ? before : Number(read));
  };
  const stepBy = (steps: number) => {
    if (disabled) return;
    setTyped(undefined);
    // An empty field counts from a finite `min`, else from 0: with a `min` of 5 the first step up
    // gives 6.
    set((current ?? (Number.isFinite(min) ? min : 0)) + steps * step);
  };
  const arrow = (steps: number, content: ReactNode) => (
    <button
      type="button"
      tabIndex={-1}
      aria-hidden="true"
      className={classes.step}
      disabled={disabled || current === (steps > 0 ? max : min)}
      onMouseDown={event => event.preventDefault()}
      onClick={() => stepBy(steps)}
    >
      {content}
    </button>
  );

  return (
    <span className={`${classes.number} ${className}`}>
      <input
        {...attributes}
        ref={input}
        role="spinbutton"
        inputMode="decimal"
        autoComplete="off"
        disabled={disabled}
        aria-valuenow={current ?? undefined}
        aria-valuemin={Number.isFinite(min) ? min : undefined}
        aria-valuemax={Number.isFinite(max) ? max : undefined}
        value={typed?.text ?? current ?? ''}
        onChange={event => type(event.target.value)}
        onBlur={event => {
          setTyped(undefined);
          attributes.onBlur?.(event);
        }}
        onKeyDown={event => {
          const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key];
          if (steps) {
            event.preventDefault();
            stepBy(steps);
          } else if (event.key === 'Enter') setTyped(undefined);
          // The handlers here replace those spread from `attributes`, so the caller's own must be
          // called by hand.
          attributes.onKeyDown?.(event);
        }}
      />
      <span className={classes.steps}>
        {arrow(1, upHandler)}
        {arrow(-1, downHandler)}
      </span>
    </span>
  );
}
