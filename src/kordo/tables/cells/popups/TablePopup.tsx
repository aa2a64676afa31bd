import { useEffect, useRef, useState } from 'react';
import { deepEqual } from '../../../../common/data/deepEqual';
import form from '../../../../common/ui/controls/form.module.css';
import { getEditorInstance } from '../../../base/editor/editorInstance';
import { cleanupTablePopup } from '../../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../../base/store/editorStore';
import type { PopupEntry } from '../../../base/store/slices/popups/registry';
import { useStoreValue } from '../../../base/store/useStoreValue';
import type { CellTypeInfo } from '../../../base/tables/cellTypeInfo';
import { isSelect } from '../cellValues';
import { ColumnTypeForm, withOptions } from './ColumnTypeForm';
import { confirmTypeChange } from './confirmTypeChange';
import { type PopupPlace, PositionedPopup } from './PositionedPopup';

export interface TablePopupRecord extends PopupPlace {
  id: string;
  title: string;
  typeData: CellTypeInfo;
  getIsNeedConfirm?: (from: CellTypeInfo, to: CellTypeInfo) => boolean;
  onClose: (typeInfo: CellTypeInfo, oldType: string) => void;
}

/** As long as its style sheet lets the popup fade. */
const leavingTime = 200;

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
  data: Object.fromEntries(fields.map(name => [name, data[name]])),
});

/** Tab and Enter mean the form, and not the cells behind it. */
const focusFirst = (fields: HTMLElement | null) =>
  fields?.querySelector('button')?.focus({ preventScroll: true });

function TablePopup({ popup, darkmodeEnabled }: { popup: TablePopupRecord; darkmodeEnabled: boolean }) {
  const [typeInfo, setTypeInfo] = useState(() => withOptions(popup.typeData));
  const [asks, setAsks] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const result = withAllFields(typeInfo);
  const before = withAllFields(popup.typeData);
  const written = useRef(before);

  useEffect(() => {
    if (!isLeaving) return;
    const timer = setTimeout(() => dispatchToStore(cleanupTablePopup(popup.id)), asks ? 0 : leavingTime);
    return () => clearTimeout(timer);
  }, [isLeaving, asks, popup.id]);
  const remove = () => {
    setLeaving(true);
    // While it fades, one writes on already.
    getEditorInstance()?.view.focus();
  };
  const store = (type = result) => {
    written.current = type;
    popup.onClose(type, popup.typeData.type);
  };
  const cancel = () => {
    if (isLeaving) return;
    remove();
    if (!deepEqual(written.current, before)) store(before);
  };
  // Options that are added take nothing from a cell. All else may be half-written, and waits for the end.
  const write = () => {
    const old = written.current;
    const titles = result.data.options?.map(({ title }) => title) ?? [];
    const isAddition =
      isSelect(result.type) &&
      (popup.typeData.data.options ?? []).every(({ title }) => titles.includes(title));
    if (isLeaving || !isAddition || deepEqual(old, result) || popup.getIsNeedConfirm?.(old, result)) return;
    store();
  };
  const save = () => {
    remove();
    store();
  };
  const closeAndSaveMenu = (press?: MouseEvent) => {
    if (isLeaving) return;
    const old = written.current;
    if (deepEqual(old, result)) remove();
    else if (!popup.getIsNeedConfirm?.(old, result)) save();
    // A note that is locked or left has nobody to ask.
    else if (!press) remove();
    else {
      // The popup's record stays until the answer: others' changes must not move the column meanwhile.
      setAsks(true);
      // Its end goes to the dialog: the note would have the caret at some edge.
      press.preventDefault();
      confirmTypeChange(isConfirmed => (isConfirmed ? save() : cancel()));
    }
  };

  if (asks) return null;
  return (
    <PositionedPopup
      {...popup}
      label={popup.title}
      isLeaving={isLeaving}
      onDismiss={cancel}
      onLeave={closeAndSaveMenu}
      onWrite={write}
    >
      <div ref={focusFirst} className={form.form}>
        <h2 className={form.title}>{popup.title}</h2>
        <ColumnTypeForm typeInfo={typeInfo} darkmodeEnabled={darkmodeEnabled} onChange={setTypeInfo} />
      </div>
    </PositionedPopup>
  );
}

const popupsIn = (state: StoreState) => state.tablepopup.popups;

/** Real-time notes wait with others' changes while a popup stands in here. */
export function TablePopupContainer() {
  const popups = Object.values(useStoreValue(popupsIn)) as PopupEntry<TablePopupRecord>[];
  const isDark = useStoreValue(state => Boolean(state.client.darkmode));
  return (
    <div className="tablepopupcontainer">
      {popups.map(
        popup => popup.enabled && <TablePopup key={popup.id} popup={popup} darkmodeEnabled={isDark} />,
      )}
    </div>
  );
}
