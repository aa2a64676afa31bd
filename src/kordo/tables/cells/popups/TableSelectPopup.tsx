/*
 * Lets the user search, pick and create the options of a select cell. A choice goes through
 * `report`, which renews the form's own lists and hands both to `onChange` at once, while the form
 * stays open. The form stands alone in a sheet, or in a popup whose record lies in the store. In
 * the popup, `useTakenForm` joins the two: a press outside or scrolling first runs what the form
 * gave to `onFinish` and then removes the record, while Escape just removes it.
 */
import { useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { TextField } from '../../../../common/ui/controls/TextField';
import { kordoL10n } from '../../../base/l10n/localizer';
import { closeSelect } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import type { PopupEntry } from '../../../base/store/slices/popups/registry';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { type CellOption, optionNamed } from '../../../base/tables/cellTypeInfo';
import { nextColours } from '../../../base/widgets/forms/capsulePalette';
import type { SelectReport } from '../behaviors/selectBehavior';
import { mostOptions } from '../cellTypes';
import { JellyColorStyles } from './JellyColorStyles';
import { MODE, Option, OptionSelect, walkOptions } from './OptionSelect';
import { type PopupPlace, PositionedPopup, useTakenForm } from './PositionedPopup';
import classes from './popups.module.css';
import { type PickerFieldProps, usePickerField } from './usePickerField';

export interface TableSelectRecord extends PopupPlace {
  id: string;
  allOptions?: CellOption[];
  selectedOptions?: CellOption[];
  inputText?: string;
  mode?: string;
  /**
   * Gets both lists whole, not the difference. `isAddOption` tells that `allOptions` has grown by
   * the option just made.
   */
  onChange: (report: SelectReport) => void;
}

const t = (key: string) => kordoL10n.t(`table select ${key}`);

interface OptionFormProps
  extends PickerFieldProps,
    Pick<TableSelectRecord, 'allOptions' | 'selectedOptions' | 'inputText' | 'mode' | 'onChange'> {
  darkmodeEnabled?: boolean;
}

/** Picks the options of a select cell, and makes new ones. */
export function OptionForm(props: OptionFormProps) {
  const { mode = 'singleSelect', onChange, darkmodeEnabled = false } = props;
  // The props give only the first values of these three states. Later changes of the props don't
  // reach them, so another cell needs a fresh mount, which the popup's id as key brings about.
  const [all, setAll] = useState(props.allOptions ?? []);
  const [picked, setPicked] = useState(props.selectedOptions ?? []);
  const [text, setText] = useState(props.inputText ?? '');

  const isPicked = ({ title }: CellOption) => picked.some(option => option.title === title);
  const report = (allOptions: CellOption[], selectedOptions: CellOption[], isAddOption: boolean) => {
    setAll(allOptions);
    setPicked(selectedOptions);
    // An empty text is part of every title, so the whole list shows again for the next choice.
    setText('');
    onChange({ allOptions, selectedOptions, isAddOption });
  };
  // A new option has to come with its own `options`, because `all` still holds the list of this
  // render. In multiple mode a picked title is taken out and another goes to the end: with Red and
  // Blue picked, Red leaves Blue, and Green then gives Blue, Green. Otherwise the option replaces
  // what was picked, and choosing it again keeps it.
  const pick = (option: CellOption, options = all, isNew = false) => {
    if (mode !== 'multipleSelect') report(options, [option], isNew);
    else if (isPicked(option))
      report(
        options,
        picked.filter(({ title }) => title !== option.title),
        isNew,
      );
    else report(options, [...picked, option], isNew);
  };
  const title = text.trim();
  const existing = optionNamed(title, all);
  const create = () => {
    // The limit holds for new names only: a known one adds nothing to the list and can be picked
    // even when that is full. Blank text does nothing.
    if (!title || (!existing && all.length >= mostOptions)) return;
    if (existing) pick(existing);
    else {
      // The trimmed title is the id as well, and options are told apart by title throughout, so no
      // second one of that name may get in.
      const option = { id: title, title, ...nextColours(all) };
      pick(option, [...all, option], true);
    }
  };

  const isFull = all.length >= mostOptions;
  // Text that found no room among the options can't be changed here, and looks for none.
  const shown = all.filter(option => isFull || option.title.includes(title));
  const field = usePickerField({
    ...props,
    text,
    given: props.inputText,
    all,
    named: existing,
    nameOf: option => option.title,
    isPicked,
    pick,
    add: create,
  });
  // For a known name `create` would pick and not add, so the button below is offered only when the
  // name is missing from the list.
  const isNew = title !== '' && !existing;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the keys of what is in it.
    <div className={form.form} onKeyDown={walkOptions}>
      {!isFull && (
        <TextField
          ref={field}
          className={form.input}
          value={text}
          placeholder={t('search or add')}
          aria-label={t('search or add')}
          onChange={setText}
          onEnter={create}
        />
      )}
      {shown.length > 0 && (
        <>
          <p className={classes.legend}>{t('select or add')}</p>
          <OptionSelect
            className={classes.list}
            label={t('select or add')}
            mode={mode === 'multipleSelect' ? MODE.MULTIPLE : MODE.SINGLE}
            defaultSelected={shown.filter(isPicked).map(({ title }) => title)}
            onSelected={(_ids, { value }) => pick(value as CellOption)}
          >
            {shown.map(option => (
              <Option key={option.title} id={option.title} value={option} className={classes.option}>
                <JellyColorStyles color={option} darkmodeEnabled={darkmodeEnabled}>
                  {option.title}
                </JellyColorStyles>
              </Option>
            ))}
          </OptionSelect>
        </>
      )}
      {isFull && <p className={form.error}>{t('add number limit hint')}</p>}
      {!isFull && isNew && (
        // Enter in the field does the same, and the button would go with the focus on it.
        <button type="button" tabIndex={-1} className={classes.type} onClick={create}>
          {t('add')}
          <JellyColorStyles color={nextColours(all)} darkmodeEnabled={darkmodeEnabled}>
            {title}
          </JellyColorStyles>
        </button>
      )}
    </div>
  );
}

function TableSelectPopup({
  popup,
  darkmodeEnabled,
}: {
  popup: TableSelectRecord;
  darkmodeEnabled: boolean;
}) {
  // Reports nothing itself: by now the choices have gone out through `onChange`.
  const close = () => {
    dispatchToStore(closeSelect(popup.id));
  };
  const { onFinish, leavings } = useTakenForm(close);
  return (
    <PositionedPopup {...popup} label={t('select or add')} {...leavings}>
      <OptionForm {...popup} darkmodeEnabled={darkmodeEnabled} takesFocus onFinish={onFinish} />
    </PositionedPopup>
  );
}

const popupsIn = (state: StoreState) => state.tableSelect.popups;

export function TableSelectPopupContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as PopupEntry<TableSelectRecord>[];
  const isDark = useStoreValue(state => Boolean(state.client.darkmode));
  return popups.map(popup => <TableSelectPopup key={popup.id} popup={popup} darkmodeEnabled={isDark} />);
}
