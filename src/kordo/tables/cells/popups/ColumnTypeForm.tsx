/*
 * Shows the settings of a table column and reports each edit as a complete new type with its data.
 * The component is controlled: type and data come in as props, every control lays its change over
 * the current data, and the owner hands the result back in. Which controls appear depends mostly
 * on the record of the type, where a list such as `decimals` or `formats` brings its own control.
 * The one thing kept here between renders is a map of the settings of types that were left, used
 * when the user returns to one of them.
 */
import { useState } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { kordoL10n } from '../../../base/l10n/localizer';
import type { CellTypeData, CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { SmartTableTypeIcon } from '../../smart/SmartTableTypeIcon';
import { cellTypeTable, mostOptions } from '../cellTypes';
import { progressBounds } from '../cellValues';
import { DEGREE_ICON_MAP, getIconByName } from '../degreeIcons';
import {
  formatTimestamp,
  getCellTypeRecord,
  getDateFormatRecord,
  getDecimalRecord,
} from '../smartTableFormats';
import { DropDown } from './DropDown';
import { ItemInput } from './ItemInput';
import { NumberInput } from './NumberInput';
import classes from './popups.module.css';

/**
 * Gives back a copy whose data surely has an `options` list: missing data or missing options
 * become an empty list, while an existing list is passed on as it is.
 */
export const withOptions = ({ type, data }: CellTypeInfo): CellTypeInfo => ({
  type,
  data: { ...data, options: data?.options ?? [] },
});

/** The settings that a column begins with when it gets a type. */
function firstSettings(type: string): CellTypeData {
  // A type without a record yields an empty object, so all settings become null except the range,
  // which is then 0 to 100. A list that does exist must have a first entry, as `[0]` is read
  // without a check. `defaultDegree` is a position in `maxDegree`, not a degree: with the list 3,
  // 4, 5 and a default of 2 the column begins with 5.
  const choices = getCellTypeRecord(type)?.data ?? {};
  return {
    decimal: choices.decimals?.[0].value ?? null,
    currencyType: choices.currencyTypes?.[0].key ?? null,
    dateFormat: choices.formats?.[0].format ?? null,
    showTime: choices.showTime ?? null,
    min: choices.min ?? 0,
    max: choices.max ?? 100,
    icons: choices.icon?.[0].key ?? null,
    maxDegree: choices.maxDegree?.[choices.defaultDegree ?? 0] ?? null,
  };
}

/**
 * Adds the namespace for this form's own texts. Titles that come from records carry complete keys
 * and go to `kordoL10n.t` directly.
 */
const t = (key: string) => kordoL10n.t(`Tablepopup:${key}`);

/**
 * The entry's value is the key of the icon, so the settings store that key and not the drawing.
 * The drawing has no text, hence the key is also its name for screen readers.
 */
function DegreeIconChooser({ value, onChange }: { value: string; onChange: (key: string) => void }) {
  const entries = DEGREE_ICON_MAP.map(({ key, active }) => ({
    value: key,
    content: (
      <span
        role="img"
        aria-label={key}
        className={classes.row}
        // biome-ignore lint/security/noDangerouslySetInnerHtml: one of our own drawings.
        dangerouslySetInnerHTML={{ __html: active }}
      />
    ),
  }));
  return <DropDown label={t('degree title')} value={value} entries={entries} inRow onChange={onChange} />;
}

/**
 * A missing, null or empty localisation key falls back to the plain title.
 */
const decimalTitle = ({
  title,
  titleLocalizationKey,
}: {
  title: string;
  titleLocalizationKey?: string | null;
}) => (titleLocalizationKey ? kordoL10n.t(titleLocalizationKey) : title);

/** Today in a pattern; the time is that of the 12-hour clock. */
function now(format: string, withTime: boolean): string {
  // The format shapes the date only; the time is put together below from `timeObj` and
  // `timeString`.
  const { formattedDate, timeObj, timeString } = formatTimestamp(Date.now(), format);
  // Hour 0 and hour 12 both leave a remainder of 0, which `||` turns into 12; 15 becomes "03". The
  // two digits take the place of the first two characters of `timeString`, so "15:07" would come
  // out as "03:07".
  const hour = String(timeObj.getHours() % 12 || 12).padStart(2, '0');
  return withTime ? `${formattedDate} ${hour}${timeString.slice(2)}` : formattedDate;
}

interface ColumnTypeFormProps {
  /**
   * The form keeps no copy of this, so an edit shows only once the owner passes the reported value
   * back in.
   */
  typeInfo: CellTypeInfo;
  darkmodeEnabled: boolean;
  onChange: (typeInfo: CellTypeInfo) => void;
}

/** A column's type and the settings of that type. */
export function ColumnTypeForm({ typeInfo: { type, data }, darkmodeEnabled, onChange }: ColumnTypeFormProps) {
  // With no record the optional controls stay away and only the list of types is left. The two
  // bounds are the exception: they depend on the type's name, not on its record.
  const choices = getCellTypeRecord(type)?.data ?? {};
  // The change is laid over the old data, so settings that it doesn't name survive. Without the
  // spread, picking a currency would drop the options and the range.
  const set = (change: CellTypeData) => onChange({ type, data: { ...data, ...change } });
  // The fields show these two bounds and are limited by them, and `readBound` compares typed text
  // with the same pair, so each field always works against the value seen in the other.
  const [min, max] = progressBounds(data);
  /** A bound beyond the other one is read as no number, which the field ignores. */
  const readBound = (name: 'min' | 'max') => (text: string) =>
    (name === 'min' ? Number(text) <= max : Number(text) >= min) ? text : 'none';
  // A stored format counts only if a record for it is found; otherwise the first format of the
  // type is shown. The empty string is reached by types without formats, for which the date
  // controls aren't rendered.
  const dateFormat = getDateFormatRecord(data.dateFormat)?.format ?? choices.formats?.[0].format ?? '';
  // Stays undefined where neither the data nor the type offers a decimal format, and the control
  // is then left out.
  const decimal = getDecimalRecord(data.decimal) ?? choices.decimals?.[0];
  // Who has only looked at another type comes back to the range, currency or dates that this one had.
  const [left] = useState(() => new Map<string, CellTypeData>());
  // A type seen before gets its remembered settings, a new one gets its first settings. Options
  // are taken from the current data in both cases, so they travel along: a progress bar set to 10
  // to 50 that becomes another type and then a progress bar again has 10 to 50 once more, with
  // whatever options were edited in between.
  const handleTypeChange = (chosen: string) => {
    // Changing the map in place is enough, since only this handler reads it and no render depends
    // on it.
    left.set(type, data);
    // Options are kept for the way back, too.
    onChange({
      type: chosen,
      data: { ...(left.get(chosen) ?? firstSettings(chosen)), options: data.options ?? [] },
    });
  };
  // The fallbacks in the controls, such as 'RMB', a degree of 5 or a ticked time box, are for
  // display and don't enter the data by themselves. The bounds limit each other by one: with 0 and
  // 100 the lower field gets the limits 0 to 99 and the upper one 1 to 999. Fractions are cut
  // before they are stored, so 12.7 becomes 12.
  return (
    <>
      <DropDown
        label={t('data type title')}
        value={type}
        entries={cellTypeTable.map(record => ({
          value: record.type,
          content: (
            <>
              <SmartTableTypeIcon icon={record.type} width={16} height={16} />
              {kordoL10n.t(record.titleLocalizationKey)}
            </>
          ),
        }))}
        onChange={handleTypeChange}
      />
      {choices.decimals && decimal && (
        <DropDown
          label={t('decimal title')}
          value={decimal.value}
          summary={decimalTitle(decimal)}
          entries={choices.decimals.map(record => ({
            value: record.value,
            content:
              decimalTitle(record) +
              (record.eg?.[type] ? ` (${kordoL10n.t('Sample')}：${record.eg[type]})` : ''),
          }))}
          onChange={value => set({ decimal: value })}
        />
      )}
      {choices.currencyTypes && (
        <DropDown
          label={t('currency types title')}
          value={data.currencyType ?? 'RMB'}
          entries={choices.currencyTypes.map(({ key, titleLocalizationKey, symbol }) => ({
            value: key,
            content: `${symbol} ${kordoL10n.t(titleLocalizationKey)}`,
          }))}
          onChange={currencyType => set({ currencyType })}
        />
      )}
      {choices.formats && (
        <>
          <DropDown
            label={t('date format title')}
            value={dateFormat}
            summary={now(dateFormat, data.showTime ?? true)}
            entries={choices.formats.map(({ format }) => ({ value: format, content: now(format, false) }))}
            onChange={format => set({ dateFormat: format })}
          />
          <label className={classes.row}>
            <input
              type="checkbox"
              checked={data.showTime ?? true}
              onChange={event => set({ showTime: event.target.checked })}
            />
            {t('date format show time')}
          </label>
        </>
      )}
      {choices.options && (
        <div className={form.field}>
          {t('select title')}
          <ItemInput
            value={data.options ?? []}
            maxItems={mostOptions}
            darkmodeEnabled={darkmodeEnabled}
            onChange={options => set({ options })}
          />
        </div>
      )}
      {type === 'progressBar' && (
        <div className={classes.row}>
          {(['min', 'max'] as const).map(name => (
            <div key={name} className={form.field}>
              {t(`progress bar ${name} title`)}
              <NumberInput
                value={name === 'min' ? min : max}
                min={name === 'min' ? 0 : min + 1}
                max={name === 'min' ? max - 1 : 999}
                darkModeEnabled={darkmodeEnabled}
                parser={readBound(name)}
                onChange={value => set({ [name]: Math.floor(value) })}
                aria-label={t(`progress bar ${name} title`)}
              />
            </div>
          ))}
        </div>
      )}
      {choices.maxDegree && (
        <>
          <DegreeIconChooser value={getIconByName(data.icons).key} onChange={icons => set({ icons })} />
          <DropDown
            label={t('degree max title')}
            value={data.maxDegree ?? 5}
            entries={choices.maxDegree.map(value => ({ value, content: value }))}
            onChange={maxDegree => set({ maxDegree })}
          />
        </>
      )}
    </>
  );
}
