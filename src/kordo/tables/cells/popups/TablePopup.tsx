import { type ReactNode, useState } from 'react';
import { deepEqual } from '../../../../common/data/deepEqual';
import form from '../../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../../common/ui/popover/FloatingPanel';
import { kordoL10n } from '../../../base/l10n/localizer';
import { cleanupTablePopup } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { SmartTableTypeIcon } from '../../../base/widgets/chrome/SmartTableTypeIcon';
import { ItemInput } from '../../../base/widgets/forms/ItemInput';
import { NumberInput } from '../../../base/widgets/forms/NumberInput';
import { type CellTypeData, type CellTypeInfo, cellTypeTable } from '../cellTypes';
import { DEGREE_ICON_MAP } from '../degreeIcons';
import { formatTimestamp, getCellTypeRecord } from '../smartTableFormats';
import { anchorOf } from './anchorOf';
import { ConfirmDialog } from './ConfirmDialog';
import classes from './popups.module.css';
import { useReturnFocus } from './useReturnFocus';

export interface TablePopupRecord {
  id: string;
  title: string;
  xPosition: number;
  yPosition: number;
  typeData: CellTypeInfo;
  $triggerDom?: Element;
  getIsNeedConfirm?: (from: CellTypeInfo, to: CellTypeInfo) => boolean;
  onClose: (typeInfo: CellTypeInfo, oldType: string) => void;
}

const fields = [
  'decimal',
  'currencyType',
  'dateFormat',
  'showTime',
  'options',
  'min',
  'max',
  'icons',
  'maxDegree',
] as const;

const withAllFields = ({ type, data }: CellTypeInfo): CellTypeInfo => ({
  type,
  data: Object.fromEntries(fields.map(name => [name, data?.[name]])),
});

export const withOptions = ({ type, data }: CellTypeInfo): CellTypeInfo => ({
  type,
  data: { ...data, options: data?.options ?? [] },
});

/** The settings that a column begins with when it gets a type. Its options are kept for the way back. */
export function firstSettings(type: string, options: CellTypeData['options']): CellTypeData {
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

function now(format: string): string {
  return formatTimestamp(Date.now(), format).formattedDate;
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
  const setBound = (name: 'min' | 'max') => (value: number | null) => {
    if (value === null || Number.isNaN(value)) return;
    const { min = 0, max = 100 } = data;
    const fits = name === 'min' ? value <= (max ?? 100) : value >= (min ?? 0);
    if (fits) set({ [name]: Math.floor(value) });
  };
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
            onClick={() => onChange({ type: record.type, data: firstSettings(record.type, data.options) })}
          >
            <SmartTableTypeIcon icon={record.type} width={16} height={16} />
            {kordoL10n.t(record.titleLocalizationKey)}
          </button>
        ))}
      </div>
      {choices.decimals && (
        <Choice
          label={t('decimal title')}
          value={data.decimal ?? 'none'}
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
            value={data.dateFormat ?? choices.formats[0].format}
            onChange={dateFormat => set({ dateFormat })}
          >
            {choices.formats.map(({ format }) => (
              <option key={format} value={format}>
                {now(format)}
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
            maxItems={20}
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
                value={data[name] ?? (name === 'min' ? 0 : 100)}
                min={name === 'min' ? 0 : (data.min ?? 0) + 1}
                max={name === 'min' ? (data.max ?? 100) - 1 : 999}
                darkModeEnabled={darkmodeEnabled}
                onChange={setBound(name)}
                aria-label={t(`progress bar ${name} title`)}
              />
            </div>
          ))}
        </div>
      )}
      {choices.maxDegree && (
        <>
          <p className={classes.legend}>{t('degree title')}</p>
          <div className={classes.icons} role="radiogroup" aria-label={t('degree title')}>
            {DEGREE_ICON_MAP.map(({ key, active }) => (
              // biome-ignore lint/a11y/useSemanticElements: the picture is the choice.
              <button
                key={key}
                type="button"
                role="radio"
                aria-checked={key === (data.icons ?? 'bulb')}
                aria-label={key}
                className={classes.icon}
                onClick={() => set({ icons: key })}
                // biome-ignore lint/security/noDangerouslySetInnerHtml: one of our own drawings.
                dangerouslySetInnerHTML={{ __html: active }}
              />
            ))}
          </div>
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

export function TablePopup({
  popup,
  darkmodeEnabled,
}: {
  popup: TablePopupRecord;
  darkmodeEnabled: boolean;
}) {
  useReturnFocus();
  const [typeInfo, setTypeInfo] = useState(() => withOptions(popup.typeData));
  const [asks, setAsks] = useState(false);
  const result = withAllFields(typeInfo);

  const remove = () => {
    dispatchToStore(cleanupTablePopup(popup.id));
  };
  const save = () => {
    remove();
    popup.onClose(result, popup.typeData.type);
  };
  const close = () => {
    if (asks) return;
    const old = withAllFields(popup.typeData);
    if (deepEqual(old, result)) remove();
    else if (popup.getIsNeedConfirm?.(old, result)) setAsks(true);
    else save();
  };

  if (asks)
    return (
      <ConfirmDialog
        title={t('clear content title')}
        content={t('clear content desc')}
        okText={t('clear content ok text')}
        cancelText={t('clear content cancel text')}
        onOk={save}
        onCancel={remove}
      />
    );
  return (
    <FloatingPanel label={popup.title} anchor={anchorOf(popup)} className={classes.panel} onClose={close}>
      <div className={form.form}>
        <h2 className={form.title}>{popup.title}</h2>
        <ColumnTypeForm typeInfo={typeInfo} darkmodeEnabled={darkmodeEnabled} onChange={setTypeInfo} />
      </div>
    </FloatingPanel>
  );
}

const popupsIn = (state: StoreState) => state.tablepopup.popups;

/** Real-time notes wait with others' changes while a popup stands in here. */
export function TablePopupContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as unknown as (TablePopupRecord & {
    enabled: boolean;
  })[];
  const isDark = useStoreValue(state => Boolean(state.client.darkmode));
  return (
    <div className="tablepopupcontainer">
      {popups.map(
        popup => popup.enabled && <TablePopup key={popup.id} popup={popup} darkmodeEnabled={isDark} />,
      )}
    </div>
  );
}
