import type { ReactNode } from 'react';
import form from '../../../../common/ui/controls/form.module.css';
import { kordoL10n } from '../../../base/l10n/localizer';
import type { CellTypeData, CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { SmartTableTypeIcon } from '../../../base/widgets/chrome/SmartTableTypeIcon';
import { ItemInput } from '../../../base/widgets/forms/ItemInput';
import { NumberInput } from '../../../base/widgets/forms/NumberInput';
import { cellTypeTable, mostOptions } from '../cellTypes';
import { progressBounds } from '../cellValues';
import { DEGREE_ICON_MAP } from '../degreeIcons';
import {
  formatTimestamp,
  getCellTypeRecord,
  getDateFormatRecord,
  getDecimalRecord,
} from '../smartTableFormats';
import classes from './popups.module.css';

export const withOptions = ({ type, data }: CellTypeInfo): CellTypeInfo => ({
  type,
  data: { ...data, options: data?.options ?? [] },
});

/** The settings that a column begins with when it gets a type. Its options are kept for the way back. */
function firstSettings(type: string, options: CellTypeData['options']): CellTypeData {
  const choices = getCellTypeRecord(type)?.data ?? {};
  return {
    decimal: choices.decimals?.[0].value ?? null,
    currencyType: choices.currencyTypes?.[0].key ?? null,
    dateFormat: choices.formats?.[0].format ?? null,
    showTime: choices.showTime ?? null,
    options: options ?? [],
    min: choices.min ?? 0,
    max: choices.max ?? 100,
    icons: choices.icon?.[0].key ?? null,
    maxDegree: choices.maxDegree?.[choices.defaultDegree ?? 0] ?? null,
  };
}

const t = (key: string) => kordoL10n.t(`Tablepopup:${key}`);

function Choice({
  label,
  value,
  onChange,
  children,
}: {
  label: string;
  value: string;
  onChange: (value: string) => void;
  children: ReactNode;
}) {
  return (
    <label className={form.field}>
      {label}
      <select className={form.input} value={value} onChange={event => onChange(event.target.value)}>
        {children}
      </select>
    </label>
  );
}

function DegreeIconChooser({ value, onChange }: { value: string; onChange: (key: string) => void }) {
  return (
    <div className={classes.icons} role="radiogroup" aria-label={t('degree title')}>
      {DEGREE_ICON_MAP.map(({ key, active }) => (
        // biome-ignore lint/a11y/useSemanticElements: the picture is the choice.
        <button
          key={key}
          type="button"
          role="radio"
          aria-checked={key === value}
          aria-label={key}
          className={classes.icon}
          onClick={() => onChange(key)}
          // biome-ignore lint/security/noDangerouslySetInnerHtml: one of our own drawings.
          dangerouslySetInnerHTML={{ __html: active }}
        />
      ))}
    </div>
  );
}

/** Today in a pattern; the time is that of the 12-hour clock. */
function now(format: string, withTime: boolean): string {
  const { formattedDate, timeObj, timeString } = formatTimestamp(Date.now(), format);
  const hour = String(timeObj.getHours() % 12 || 12).padStart(2, '0');
  return withTime ? `${formattedDate} ${hour}${timeString.slice(2)}` : formattedDate;
}

interface ColumnTypeFormProps {
  typeInfo: CellTypeInfo;
  darkmodeEnabled: boolean;
  onChange: (typeInfo: CellTypeInfo) => void;
}

/** A column's type and the settings of that type. */
export function ColumnTypeForm({ typeInfo: { type, data }, darkmodeEnabled, onChange }: ColumnTypeFormProps) {
  const choices = getCellTypeRecord(type)?.data ?? {};
  const set = (change: CellTypeData) => onChange({ type, data: { ...data, ...change } });
  const [min, max] = progressBounds(data);
  /** A bound beyond the other one is read as no number, which the field ignores. */
  const readBound = (name: 'min' | 'max') => (text: string) =>
    (name === 'min' ? Number(text) <= max : Number(text) >= min) ? text : 'none';
  const dateFormat = getDateFormatRecord(data.dateFormat)?.format ?? choices.formats?.[0].format ?? '';
  return (
    <>
      <p className={classes.legend}>{t('data type title')}</p>
      <div className={classes.types} role="radiogroup" aria-label={t('data type title')}>
        {cellTypeTable.map(record => (
          // biome-ignore lint/a11y/useSemanticElements: the row is drawn as a button with its icon.
          <button
            key={record.type}
            type="button"
            role="radio"
            aria-checked={record.type === type}
            className={classes.type}
            onClick={() => {
              if (record.type !== type)
                onChange({ type: record.type, data: firstSettings(record.type, data.options) });
            }}
          >
            <SmartTableTypeIcon icon={record.type} width={16} height={16} />
            {kordoL10n.t(record.titleLocalizationKey)}
          </button>
        ))}
      </div>
      {choices.decimals && (
        <Choice
          label={t('decimal title')}
          value={getDecimalRecord(data.decimal)?.value ?? 'none'}
          onChange={decimal => set({ decimal })}
        >
          {choices.decimals.map(({ value, title, titleLocalizationKey, eg }) => (
            <option key={value} value={value}>
              {titleLocalizationKey ? kordoL10n.t(titleLocalizationKey) : title}
              {eg?.[type] ? ` (${kordoL10n.t('Sample')}：${eg[type]})` : ''}
            </option>
          ))}
        </Choice>
      )}
      {choices.currencyTypes && (
        <Choice
          label={t('currency types title')}
          value={data.currencyType ?? 'RMB'}
          onChange={currencyType => set({ currencyType })}
        >
          {choices.currencyTypes.map(({ key, titleLocalizationKey, symbol }) => (
            <option key={key} value={key}>{`${symbol} ${kordoL10n.t(titleLocalizationKey)}`}</option>
          ))}
        </Choice>
      )}
      {choices.formats && (
        <>
          <Choice
            label={t('date format title')}
            value={dateFormat}
            onChange={format => set({ dateFormat: format })}
          >
            {choices.formats.map(({ format }) => (
              <option key={format} value={format}>
                {now(format, format === dateFormat && (data.showTime ?? true))}
              </option>
            ))}
          </Choice>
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
                onChange={value => value !== null && set({ [name]: Math.floor(value) })}
                aria-label={t(`progress bar ${name} title`)}
              />
            </div>
          ))}
        </div>
      )}
      {choices.maxDegree && (
        <>
          <p className={classes.legend}>{t('degree title')}</p>
          <DegreeIconChooser value={data.icons ?? 'bulb'} onChange={icons => set({ icons })} />
          <Choice
            label={t('degree max title')}
            value={String(data.maxDegree ?? 5)}
            onChange={value => set({ maxDegree: Number(value) })}
          >
            {choices.maxDegree.map(value => (
              <option key={value}>{value}</option>
            ))}
          </Choice>
        </>
      )}
    </>
  );
}
