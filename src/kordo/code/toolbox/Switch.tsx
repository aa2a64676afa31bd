/*
 * Draws a menu row whose toggle keeps its own state: the `checked` prop counts for the first
 * render only.
 */
import { useState } from 'react';
import classes from './toolbox.module.css';

interface SwitchProps {
  label: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}

/** A row with a toggle. It shows its new state at once. */
export function Switch({ label, checked: initial, onChange }: SwitchProps) {
  const [checked, setChecked] = useState(initial);
  return (
    <button
      type="button"
      role="menuitemcheckbox"
      aria-checked={checked}
      className={classes.menuItem}
      onMouseDown={event => event.preventDefault()}
      onClick={() => {
        // Both calls negate the same rendered value, so `onChange` gets just what the row shows
        // next.
        setChecked(!checked);
        onChange(!checked);
      }}
    >
      <span className={classes.label}>{label}</span>
      <span className={`${classes.switch} ${checked ? classes.on : ''}`} />
    </button>
  );
}
