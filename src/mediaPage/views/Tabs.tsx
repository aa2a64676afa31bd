/*
 * Draws a row of tab buttons for a selection that the parent holds. leaveKeys cancels the
 * mousedown while the framed editor has the focus, which keeps the focus there; the click still
 * reaches onSelect.
 */
import { leaveKeys } from '../recording/leaveKeys';
import classes from './views.module.css';

export interface TabsProps<Name extends string> {
  tabs: readonly { name: Name; text: string }[];
  selected: Name;
  onSelect: (name: Name) => void;
}

export function Tabs<Name extends string>({ tabs, selected, onSelect }: TabsProps<Name>) {
  return (
    <div role="tablist" className={classes.tabs}>
      {tabs.map(({ name, text }) => (
        <button
          key={name}
          type="button"
          role="tab"
          aria-selected={name === selected}
          onMouseDown={leaveKeys}
          onClick={() => onSelect(name)}
        >
          {text}
        </button>
      ))}
    </div>
  );
}
