/*
 * Shows a list of options from which one or several can be picked, and keeps the selection itself.
 * The children serve as descriptions: their props are read and rendered anew as rows, with the
 * selected state and the click handler filled in. Clicks, keys and the `add` and `clickOption`
 * props all lead to `select`, which works out the new ids and reports them with the kind of
 * change. A changed `defaultSelected` replaces the selection without a report.
 */
import {
  Children,
  type CSSProperties,
  isValidElement,
  type KeyboardEvent,
  type ReactElement,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { getLogger } from '../../../../common/log/loggers';
import { walkByArrows } from '../../../base/widgets/forms/walkByArrows';

export const MODE = { SINGLE: 'SINGLE', MULTIPLE: 'MULTIPLE' } as const;

export interface OptionRecord {
  id: string;
  index?: number;
  value?: unknown;
  className?: string;
  children?: ReactNode;
}

export type SelectionChange = 'add' | 'remove' | 'replace';

export interface OptionSelectProps {
  mode: keyof typeof MODE;
  defaultSelected?: readonly string[];
  /**
   * Gets the ids after the change. In single mode it is also called, with 'replace', when the
   * selected option is picked again.
   */
  onSelected?: (ids: string[], option: OptionRecord, change: SelectionChange) => void;
  onClose?: () => void;
  /** An option to add to the list, and to select. */
  add?: OptionRecord;
  /** An option to select as if it were clicked. */
  clickOption?: OptionRecord;
  /** Its name for screen readers. */
  label?: string;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

export interface OptionProps extends OptionRecord {
  selected?: boolean;
  onChange?: (option: OptionRecord) => void;
}

/** One row; its `Enabled` and `Disabled` children show only while it is selected, or while it isn't. */
export function Option({
  id,
  index,
  value,
  className = '',
  selected = false,
  onChange,
  children,
}: OptionProps) {
  // Only direct children are looked at; plain text and other elements stay in both states.
  const shown = Children.toArray(children).filter(child => {
    if (!isValidElement(child)) return true;
    return child.type === Enabled ? selected : child.type !== Disabled || !selected;
  });
  return (
    <div
      role="option"
      tabIndex={0}
      aria-selected={selected}
      className={className}
      onClick={() => onChange?.({ id, index, value })}
      onKeyDown={event => {
        if (event.key !== 'Enter' && event.key !== ' ') return;
        event.preventDefault();
        onChange?.({ id, index, value });
      }}
    >
      {shown}
    </div>
  );
}

/**
 * This and `Disabled` render alike but must remain two functions, since `Option` tells them apart
 * by identity.
 */
function Enabled({ children }: { children?: ReactNode }) {
  return children;
}
function Disabled({ children }: { children?: ReactNode }) {
  return children;
}
Option.Enabled = Enabled;
Option.Disabled = Disabled;

/** In a form, from the field where one looks for an option to those that are found, and back. */
export const walkOptions = (event: KeyboardEvent<HTMLElement>): void =>
  walkByArrows(event, 'input, [role=option]', { ArrowUp: -1, ArrowDown: 1 });

/** A list of options to pick one or several from. */
export function OptionSelect(props: OptionSelectProps) {
  const { mode, defaultSelected = [], add, clickOption, label, className, style, children } = props;
  const [selected, setSelected] = useState<readonly string[]>(defaultSelected);
  const [added, setAdded] = useState<readonly OptionRecord[]>([]);
  // Anything that isn't an element is dropped. The rest must carry an `id` among its own props; a
  // fragment or a wrapping component would be read as one option.
  const options = Children.toArray(children).filter(isValidElement) as ReactElement<OptionProps>[];

  // With a and b selected in multiple mode, picking a gives b alone and 'remove', picking c gives
  // a, b, c and 'add'. An unknown mode is logged and changes nothing.
  const select = (option: OptionRecord) => {
    let next: string[];
    let change: SelectionChange;
    if (mode === MODE.SINGLE) [next, change] = [[option.id], 'replace'];
    else if (mode !== MODE.MULTIPLE) {
      getLogger('OptionSelect').error('handleOptionSelected: invalid mode string');
      return;
    } else if (selected.includes(option.id))
      [next, change] = [selected.filter(id => id !== option.id), 'remove'];
    else [next, change] = [[...selected, option.id], 'add'];
    setSelected(next);
    props.onSelected?.(next, option, change);
  };

  // An option added again under the same id replaces the earlier one and moves to the end.
  const onAdd = useEffectEvent((option: OptionRecord) => {
    setAdded(before => [...before.filter(({ id }) => id !== option.id), { ...option }]);
    select({ ...option, index: options.length });
  });
  const onClick = useEffectEvent(select);
  const isFirst = useRef(true);
  // Compared as text, so a new array with the same ids on every render doesn't undo what the user
  // picked.
  const joined = JSON.stringify(defaultSelected);
  useEffect(() => {
    if (!isFirst.current) setSelected(JSON.parse(joined));
  }, [joined]);
  useEffect(() => {
    if (add) onAdd(add);
  }, [add]);
  useEffect(() => {
    // An option given at mount isn't clicked, whereas one given as `add` is added at once. Later,
    // each new object counts as another click, even with the same id.
    if (clickOption && !isFirst.current) onClick(clickOption);
  }, [clickOption]);
  // Has to stay the last effect: they run in order, and those above must still find the flag true
  // on the first pass.
  useEffect(() => {
    isFirst.current = false;
  }, []);

  // A child wins over an added option with the same id, so the option isn't listed twice once the
  // owner includes it among the children.
  const given = new Set(options.map(option => option.props.id));
  const rows = [...options.map(option => option.props), ...added.filter(({ id }) => !given.has(id))];
  return (
    <div
      role="listbox"
      aria-label={label}
      aria-multiselectable={mode === MODE.MULTIPLE}
      className={className}
      style={style}
    >
      {rows.map((option, index) => (
        <Option
          key={option.id}
          {...option}
          index={index}
          selected={selected.includes(option.id)}
          onChange={select}
        />
      ))}
    </div>
  );
}
