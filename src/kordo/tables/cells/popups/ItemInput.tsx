import { useRef, useState } from 'react';
import { TextField } from '../../../../common/ui/controls/TextField';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { kordoL10n } from '../../../base/l10n/localizer';
import {
  type ColourPair,
  capsulePalette,
  getNextStyleIndex,
  getStyleIndex,
} from '../../../base/widgets/forms/capsulePalette';
import classes from './forms.module.css';
import { JellyColorStyles } from './JellyColorStyles';

export interface OptionItem extends ColourPair {
  title: string;
}

export interface ItemInputProps {
  /** Read once: afterwards the widget keeps the list itself. */
  value: readonly OptionItem[];
  maxItems?: number;
  darkmodeEnabled?: boolean;
  onChange: (items: OptionItem[]) => void;
}

/**
 * Collects a list of options: each Enter makes a capsule of what was typed. What is typed without one counts too, as
 * whoever asks for the list may confirm it at any time.
 */
export function ItemInput({ value, maxItems, darkmodeEnabled = false, onChange }: ItemInputProps) {
  const field = useRef<HTMLInputElement>(null);
  const [limit] = useState(maxItems);
  const [items, setItems] = useState<readonly OptionItem[]>(value);
  const [text, setText] = useState('');

  const withTyped = (known: readonly OptionItem[], typed: string): OptionItem[] => {
    if (typed.trim() === '' || known.some(({ title }) => title === typed)) return [...known];
    const last = known.at(-1);
    const style = capsulePalette[last ? getNextStyleIndex(getStyleIndex(last.color)) : 0].normal;
    return [...known, { title: typed, ...style }];
  };
  const type = (typed: string) => {
    setText(typed);
    onChange(withTyped(items, typed));
  };
  const add = () => {
    const next = withTyped(items, text);
    if (next.length === items.length) return;
    setItems(next);
    setText('');
  };
  const remove = (title: string) => {
    const next = items.filter(item => item.title !== title);
    setItems(next);
    onChange(withTyped(next, text));
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the field inside is the control.
    // biome-ignore lint/a11y/useKeyWithClickEvents: by keyboard the field is reached directly.
    <div className={classes.itemInput} onClick={() => field.current?.focus()}>
      {items.map(item => (
        <JellyColorStyles
          key={item.title}
          color={item}
          darkmodeEnabled={darkmodeEnabled}
          className={classes.option}
        >
          <span className={classes.optionTitle}>{item.title}</span>
          <button
            type="button"
            className={classes.remove}
            aria-label={`× ${item.title}`}
            onClick={() => remove(item.title)}
          >
            <Icon icon={commonIcons.close} size={10} color={darkmodeEnabled ? '#CCCCCC' : '#000000'} />
          </button>
        </JellyColorStyles>
      ))}
      {items.length !== limit && (
        <TextField
          ref={field}
          value={text}
          placeholder={kordoL10n.t('item input place holder')}
          onChange={type}
          onEnter={add}
        />
      )}
    </div>
  );
}
