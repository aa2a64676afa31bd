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
  onChange?: (value: number | null) => void;
  /** Reads what was typed, as the text of a number. */
  parser?: (text: string, input: HTMLInputElement | null) => string;
  upHandler?: ReactNode;
  downHandler?: ReactNode;
}

const numberIn = (text: string) => text.replace(/[^\d.+-]/g, '');

/** A field for a number, with arrows and the arrow keys to step it. Typing is checked when it ends. */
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
  const [typed, setTyped] = useState<string>();
  const current = value === undefined ? own : value;

  const set = (next: number | null) => {
    setTyped(undefined);
    if (next !== null) {
      next = Math.min(Math.max(next, min), max);
      // Steps such as 0.1 add up to more digits than anybody typed.
      next = Number(next.toFixed(precision ?? 10));
    }
    if (next === current) return;
    setOwn(next);
    onChange?.(next);
  };
  const read = (): number | null => {
    if (typed === undefined) return current;
    const text = parser(typed, input.current).trim();
    if (text === '') return null;
    return Number.isFinite(Number(text)) ? Number(text) : current;
  };
  const stepBy = (steps: number) => {
    if (!disabled) set((read() ?? (Number.isFinite(min) ? min : 0)) + steps * step);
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
        value={typed ?? current ?? ''}
        onChange={event => setTyped(event.target.value)}
        onBlur={event => {
          set(read());
          attributes.onBlur?.(event);
        }}
        onKeyDown={event => {
          const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key];
          if (steps) {
            event.preventDefault();
            stepBy(steps);
          } else if (event.key === 'Enter') set(read());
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
