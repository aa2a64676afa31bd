/*
 * Shows a floating panel in which a column's title and format are edited as a draft. Typing and
 * the style buttons change only edit.head, through setEdit; write then merges the draft into the
 * table's stored head. Saving, cancelling, a save by the host and the loss of the table all go
 * through write, which relies on the written ref to know what the note last received. If the table
 * isn't there to take a save, the write is put off until it is back.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { joinChanges } from '../../../../common/data/joinChanges';
import { cutTo } from '../../../../common/text/cutTo';
import { TextField } from '../../../../common/ui/controls/TextField';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { FloatingPanel } from '../../../../common/ui/popover/FloatingPanel';
import { noteLives } from '../../../base/editor/noteLives';
import { rectInWindow } from '../../../base/geometry/domGeometry';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { cleanupAllMenus } from '../../../base/store/actions';
import { dispatchToStore, editorStore } from '../../../base/store/editorStore';
import { useStoreValue } from '../../../base/store/useStoreValue';
import type { HeadInfo } from '../../../base/tables/headInfos';
import { writeWhenBack } from '../../../base/views/keepFields';
import { useReturnFocus } from '../../../base/writer/useReturnFocus';
import { classes, join } from '../../shared/controls/tableClasses';
import type { HeadEdit } from '../SmartTableAdornments';
import type { SmartTableNodeView } from '../SmartTableNodeView';
import {
  chooseHeadStyle,
  type HeadOperation,
  isSwitchedOn,
  longestTitle,
  smarttableHeadStyleOperateList,
  toggleHeadStyle,
} from './headStyles';
import { showHeadStyleMenu } from './showHeadStyleMenu';

interface Props {
  table: SmartTableNodeView;
  edit: HeadEdit;
  setEdit: (edit: HeadEdit | null) => void;
}

/**
 * Quotes go, so that a CSS family such as "Abc" in quotes can match a plain fontGuid.
 */
const fontName = (font: unknown) => String(font ?? '').replace(/["']/g, '');

const closeMenus = () => dispatchToStore(cleanupAllMenus());

/** Edits the title of a column and how it looks. Enter and a press outside save it, Escape drops it. */
export function HeadOperatePanel({ table, edit, setEdit }: Props) {
  const { head, before } = edit;
  // Worked out at each render, because columns may be inserted, moved or removed while the panel
  // is open.
  const column = edit.column.in(table.node);
  useReturnFocus();
  const field = useRef<HTMLInputElement>(null);
  const recent = useStoreValue(state => state.client.fonts.recentlyUsed);
  const [handleApplyAllSwitch, setApplyAllSwitch] = useState(false);
  const [isTextOverflow, setTextOverflow] = useState(false);
  // Touches the draft alone; edit.before stays as it was, for cancel to return to.
  const change = (changed: HeadInfo) => setEdit({ ...edit, head: changed });

  useEffect(() => {
    // The answer arrives through the store; until then textOf shows the bare font name.
    HostNotifier.send('getRecentlyUsedFonts');
    field.current?.select();
  }, []);

  // A command or a collaborator may colour the head meanwhile.
  const stored: HeadInfo | undefined = table.headInfos[column];
  // The defaults step in for undefined only, so a colour that isn't stored leaves the draft's own
  // in place. As an effect event it reads the latest head without making the effect run on each
  // keystroke.
  const takeColours = useEffectEvent((color = head.style.color, background = head.cellStyle.background) =>
    change({ ...head, style: { ...head.style, color }, cellStyle: { ...head.cellStyle, background } }),
  );
  // Turns empty and null into undefined, without which the defaults of takeColours would not
  // apply.
  const [color, background] = [stored?.style.color || undefined, stored?.cellStyle.background || undefined];
  useEffect(() => takeColours(color, background), [color, background]);

  /** What the note has got of it already: the host may save meanwhile. */
  const written = useRef(before);
  // Joins three versions: what was last written, what is stored now and what is wanted. Only the
  // differences between the first and the last are the user's own.
  const write = (wanted: HeadInfo, appliesToAll: boolean) => {
    const isThere = table.handleHeadInfosChange(
      edit.column,
      appliesToAll,
      // What others have changed of it meanwhile stays.
      stored => joinChanges(written.current, stored, wanted) as HeadInfo,
    );
    // Moves on only after a successful write. Say the title was A, the host saved B, and the user
    // returns to A: compared with B that is a change, compared with the old A it would be none and
    // B would stay.
    if (isThere) written.current = wanted;
    return isThere;
  };
  /** Only at the end do the other heads get the format: they would keep what one drops again after a save. */
  const store = () => write(head, handleApplyAllSwitch);
  const finish = () => {
    // The closure keeps this render's draft and switch, so the late write stores what was on
    // screen.
    if (!store()) writeWhenBack(edit.column, store);
  };
  // The panel goes with its table, which another may have moved or deleted.
  const keep = useEffectEvent(() => table.isGone && finish());
  // With no dependencies the cleanup runs only on unmount, and the effect event still sees the
  // last draft. After an ordinary save or cancel isGone is false, so nothing is written again and
  // a dropped draft stays dropped.
  useEffect(() => () => void keep(), []);
  const save = () => {
    finish();
    setEdit(null);
  };
  const cancel = () => {
    // Escape closes an open menu first; only the next one gives up the edit.
    if (Object.values(editorStore.getState().menu.menus).some(({ enabled }) => enabled)) closeMenus();
    else {
      // The host may have saved the draft already, so dropping it means writing the former head
      // back, and to this column alone.
      write(before, false);
      setEdit(null);
    }
  };
  // Operations without choices flip at once; the others open a menu, and the draft changes when
  // something is picked.
  const handleSvgContainerClick = (operation: HeadOperation, button: Element) => {
    if (!operation.choices) change(toggleHeadStyle(head, operation));
    else
      showHeadStyleMenu(button, operation, shownValue(operation), picked =>
        change(chooseHeadStyle(head, operation, picked)),
      );
  };
  // An empty value counts as unset and shows the fallback.
  const shownValue = ({ part, name, fallback }: HeadOperation) => head[part][name] || fallback;
  const textOf = (operation: HeadOperation) => {
    const name = fontName(shownValue(operation));
    return recent.find(({ fontGuid }) => fontGuid === name)?.fontTitle ?? name;
  };

  return createPortal(
    <FloatingPanel
      label={kordoL10n.t('Rename Table Header')}
      anchor={() => rectInWindow(table.dom.querySelector(`[data-column="${column}"]`) ?? table.dom)}
      context={table.container}
      placement="top-start"
      className={classes.handlesOperateContainer}
      toggle=".menucontainer"
      onClose={save}
      onEscape={cancel}
      note={{ lives: noteLives, write: () => write(head, false) }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press elsewhere in the panel closes its lists. */}
      <div onMouseDown={closeMenus}>
        <div className={classes.handlesInputContainer}>
          <TextField
            ref={element => {
              field.current = element;
              // React passes null when the field goes, so the node view doesn't hold on to a
              // removed element.
              table.titleField = element;
            }}
            {...{ inputtype: 'table' }}
            value={head.text}
            aria-label={kordoL10n.t('Rename Table Header')}
            aria-invalid={isTextOverflow}
            onChange={text => {
              // Judged by the uncut text, since the draft is cut to the limit and could not show
              // the overflow. A title of exactly longestTitle raises no warning.
              setTextOverflow(text.length > longestTitle);
              change({ ...head, text: cutTo(text, longestTitle) });
            }}
            onEnter={save}
          />
          {isTextOverflow && (
            <span role="alert" className={classes.textoverflowtips}>{`超过 ${longestTitle} 字!`}</span>
          )}
        </div>
        <div className={classes.handlesOperate} role="toolbar">
          {smarttableHeadStyleOperateList.map((group, i) => (
            <div key={group[0].key} className={join(i > 0 && classes.handleOperateDivide)}>
              {group.map(operation => (
                <button
                  key={operation.key}
                  type="button"
                  className={join(
                    classes.handleSvgContainer,
                    isSwitchedOn(head, operation) && classes.actived,
                  )}
                  title={kordoL10n.t(operation.label)}
                  aria-label={kordoL10n.t(operation.label)}
                  aria-haspopup={operation.choices && 'menu'}
                  aria-pressed={operation.choices ? undefined : isSwitchedOn(head, operation)}
                  onMouseDown={event => event.preventDefault()}
                  onClick={event => handleSvgContainerClick(operation, event.currentTarget)}
                >
                  {operation.icon ? <Icon icon={operation.icon} size={18} /> : textOf(operation)}
                  {operation.choices === 'colours' && (
                    <i
                      className={classes.svgBottom}
                      style={{ backgroundColor: String(shownValue(operation) ?? '') }}
                    />
                  )}
                  {operation.choices && <Icon icon={commonIcons.chevronDown} size={10} />}
                </button>
              ))}
            </div>
          ))}
        </div>
        <label className={classes.handleApplyAll}>
          <input
            type="checkbox"
            checked={handleApplyAllSwitch}
            onChange={event => setApplyAllSwitch(event.target.checked)}
          />
          {kordoL10n.t('Apply Format To All')}
        </label>
      </div>
    </FloatingPanel>,
    document.body,
  );
}
