/*
 * Gives phone sheets the same forms that the table popups use, without a popup around them, and
 * adds a slider with a number field. The sheets pass callbacks and hear of each change as it is
 * made. Dark mode comes from the store here, where the popups hand it down from their containers.
 */
import { useState } from 'react';
import { isWindowLeft } from '../../../../common/dom/isWindowLeft';
import form from '../../../../common/ui/controls/form.module.css';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import { useStoreValue } from '../../../base/store/useStoreValue';
import type { CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { ColumnTypeForm, withOptions } from './ColumnTypeForm';
import { ContactForm } from './ContactPicker';
import classes from './popups.module.css';
import { OptionForm } from './TableSelectPopup';

const useDarkmode = () => useStoreValue(({ client }) => Boolean(client.darkmode));

interface MobileSliderProps {
  defaultValue: number;
  onChange: (value: number) => void;
  min?: number;
  max?: number;
}

/** A number between two bounds, pulled or typed. */
export function MobileSlider({ defaultValue, onChange, min = 0, max = 100 }: MobileSliderProps) {
  const [value, setValue] = useState(defaultValue);
  /** While it is being written it may be empty, or out of bounds. */
  const [written, setWritten] = useState<string>();
  const change = (changed: number) => {
    setWritten(undefined);
    setValue(changed);
    onChange(changed);
  };
  // Both inputs need a finite number, so a default such as NaN shows as 0.
  const shown = Number.isFinite(value) ? value : 0;
  return (
    <div className={classes.slider}>
      <input
        type="range"
        min={min}
        max={max}
        value={shown}
        aria-label={`${min} – ${max}`}
        onChange={event => change(event.target.valueAsNumber)}
      />
      <input
        type="number"
        className={form.input}
        min={min}
        max={max}
        value={written ?? shown}
        aria-label={`${min} – ${max}`}
        onChange={({ target }) => {
          // `change` clears `written`, so the typed text has to be set after it, or the field
          // would lose what is being typed. A typed 150 is reported as 150 at once. An emptied
          // field has NaN for its number: it reports nothing and stays empty.
          if (!Number.isNaN(target.valueAsNumber)) change(target.valueAsNumber);
          setWritten(target.value);
        }}
        onBlur={event => {
          // Leaving the field pulls the last readable number within the bounds and reports it, so
          // 150 becomes 100 with the default bounds, and an emptied field shows its former number
          // again. When the window itself is left, the half-written text has to stay.
          if (!isWindowLeft(event)) change(Math.min(max, Math.max(min, shown)));
        }}
      />
    </div>
  );
}

/** The events of the types that a column can get on a phone. */
const events: { readonly [type: string]: string | undefined } = {
  text: 'text_format',
  number: 'number_format',
  currency: 'currency_format',
  singleSelect: 'single_choice_format',
  checkBox: 'checkbox_format',
  multipleSelect: 'multiple_choice_format',
  date: 'date_format',
  createTime: 'create_time_format',
  degree: 'scale_format',
  progressBar: 'slider_format',
};

interface MobileColumnTypeProps {
  popup: { id: string; typeData: CellTypeInfo };
  dataChange: (typeInfo: CellTypeInfo) => void;
}

export function MobileColumnType({ popup, dataChange }: MobileColumnTypeProps) {
  const [typeInfo, setTypeInfo] = useState(() => withOptions(popup.typeData));
  const darkmodeEnabled = useDarkmode();
  const change = (changed: CellTypeInfo) => {
    // Compares with the type from before the change, so a new setting within the same type counts
    // no event, and neither does a type that `events` doesn't list.
    const event = changed.type !== typeInfo.type && events[changed.type];
    if (event) analyticsHelper(`smarttable_click_${event}`, 'note_editor_block');
    setTypeInfo(changed);
    dataChange(changed);
  };
  return <ColumnTypeForm typeInfo={typeInfo} darkmodeEnabled={darkmodeEnabled} onChange={change} />;
}

export const MobileContactPicker = ContactForm;

export function MobileOptionEditor(props: Parameters<typeof OptionForm>[0]) {
  return <OptionForm {...props} darkmodeEnabled={useDarkmode()} />;
}
