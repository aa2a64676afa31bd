/*
 * A labelled button that opens a list of entries beneath itself and hands the chosen value to its
 * owner, who keeps it. Only the open state lives here. While the list is open, listeners on the
 * window close it on Escape or on a click elsewhere, and they are removed when it closes. Focus
 * moves to the chosen entry on opening, walks with the arrow keys and returns to the button after
 * a choice or Escape.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { join } from '../../shared/controls/tableClasses';
import classes from './popups.module.css';

interface DropDownProps<Value> {
  label: string;
  value: Value;
  /**
   * Each value also serves as the React key, so it may occur only once. If none equals `value`, no
   * entry takes the focus on opening and the button has only `summary` to show.
   */
  entries: readonly { value: Value; content: ReactNode }[];
  /** What the closed list shows, where that isn't the chosen entry. */
  summary?: ReactNode;
  /** Small pictures stand side by side. */
  inRow?: boolean;
  /**
   * Not called when the entry that is already chosen is picked again.
   */
  onChange: (value: Value) => void;
}

/** A choice whose entries may have pictures. It opens in the flow: its panel or sheet would cut off a floating list. */
export function DropDown<Value extends string | number>(props: DropDownProps<Value>) {
  const { label, value, entries, summary, inRow, onChange } = props;
  const [isOpen, setOpen] = useState(false);
  const id = useId();
  const button = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // The effect runs after the list has been rendered, so its ref is set and the chosen entry can
    // take the focus.
    if (!isOpen) return;
    list.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus();
    // At the click, not the press: closing moves what stands below the list.
    const onClick = ({ target }: MouseEvent) => {
      // The button's parent is the whole field, label and list included; clicks in there are left
      // to the button and the entries.
      if (!button.current?.parentElement?.contains(target as Node)) setOpen(false);
    };
    // On the window, to come before the panel, which Escape would close.
    const onKey = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The listener captures on the window, the first stop of the event, so nothing further down
      // hears this Escape: the first press closes the list, and only a second one can reach the
      // panel.
      event.stopPropagation();
      setOpen(false);
      // The focused entry vanishes with the list, and the focus would otherwise be lost.
      button.current?.focus();
    };
    window.addEventListener('click', onClick, true);
    window.addEventListener('keydown', onKey, true);
    return () => {
      window.removeEventListener('click', onClick, true);
      window.removeEventListener('keydown', onKey, true);
    };
  }, [isOpen]);

  const walk = (event: KeyboardEvent) => {
    const { nextElementSibling: next, previousElementSibling: previous } = event.currentTarget;
    // Undefined means some other key, which keeps its normal effect. Null means the end of the
    // list: ArrowDown on the last entry leaves the focus where it is, but still doesn't scroll.
    const to = { ArrowDown: next, ArrowRight: next, ArrowUp: previous, ArrowLeft: previous }[event.key];
    if (to === undefined) return;
    event.preventDefault();
    if (to instanceof HTMLElement) to.focus();
  };
  // Focus goes back to the button before the owner hears of the choice, since the clicked entry is
  // about to be removed.
  const choose = (chosen: Value) => {
    setOpen(false);
    button.current?.focus();
    if (chosen !== value) onChange(chosen);
  };

  return (
    <div className={form.field}>
      {label}
      <button
        ref={button}
        type="button"
        role="combobox"
        className={join(form.input, classes.dropDown)}
        aria-label={label}
        aria-controls={id}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        onKeyDown={event => {
          // Only opens, never toggles. Enter and Space need no case here, as a button turns them
          // into clicks.
          if (event.key !== 'ArrowDown') return;
          event.preventDefault();
          setOpen(true);
        }}
      >
        {summary ?? entries.find(entry => entry.value === value)?.content}
        <Icon icon={isOpen ? commonIcons.chevronUp : commonIcons.chevronDown} size={16} />
      </button>
      {isOpen && (
        <div
          ref={list}
          id={id}
          role="listbox"
          aria-label={label}
          className={join(inRow ? classes.icons : classes.list, classes.entries)}
        >
          {entries.map(entry => (
            <button
              key={entry.value}
              type="button"
              role="option"
              aria-selected={entry.value === value}
              className={inRow ? classes.icon : classes.type}
              onClick={() => choose(entry.value)}
              onKeyDown={walk}
            >
              {entry.content}
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
