import { useEffect, useRef } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import type { MenuEntry } from '../../../../common/ui/menu/menuTypes';
import { FloatingPanel } from '../../../../common/ui/popover/FloatingPanel';
import { kordoL10n } from '../../../base/l10n/localizer';
import { cleanupAllMenus, createMenu } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { useStoreValue } from '../../../base/store/useStoreValue';
import type { HeadInfo } from '../../../base/tables/headInfos';
import { useReturnFocus } from '../../cells/popups/useReturnFocus';
import { classes, join } from '../../shared/controls/tableClasses';
import {
  chooseHeadStyle,
  type HeadOperation,
  headOperations,
  isSwitchedOn,
  longestTitle,
  toggleHeadStyle,
} from './headStyles';

interface Props {
  anchor: () => DOMRect;
  /** The head as it would be saved. */
  head: HeadInfo;
  isTextOverflow: boolean;
  applyAll: boolean;
  onTitle: (text: string) => void;
  onStyle: (head: HeadInfo) => void;
  onApplyAll: (applyAll: boolean) => void;
  onClose: () => void;
}

const fontName = (font: unknown) => String(font ?? '').replace(/["']/g, '');

/** Edits the title of a column and how it looks. It is saved when the panel closes. */
export function HeadOperatePanel({ head, onStyle, onTitle, onApplyAll, onClose, ...props }: Props) {
  useReturnFocus();
  const field = useRef<HTMLInputElement>(null);
  const recent = useStoreValue(state => state.client.fonts.recentlyUsed);
  useEffect(() => {
    const timer = setTimeout(() => field.current?.select(), 100);
    return () => clearTimeout(timer);
  }, []);

  const open = (operation: HeadOperation, button: Element) => {
    const { left, bottom } = button.getBoundingClientRect();
    const current = head[operation.part]?.[operation.name];
    const choose = (picked: string | number) => onStyle(chooseHeadStyle(head, operation, picked));
    const { choices, label, fallback } = operation;
    const recentFonts = recent.map(({ fontGuid, fontTitle }) => ({
      label: fontTitle ?? fontGuid,
      value: `'${fontGuid}'`,
    }));
    const list = choices === 'colours' ? [] : (choices ?? []);
    const all = operation.name === 'fontFamily' ? [...recentFonts, ...list] : list;
    const items: MenuEntry[] =
      choices === 'colours'
        ? [{ type: 'colorpicker', label, value: current, action: choose }]
        : all.map(choice => ({
            type: 'item',
            label: choice.label,
            value: choice.value === (current ?? fallback),
            action: () => choose(choice.value),
          }));
    dispatchToStore(createMenu({ xPosition: left, yPosition: bottom + 4, items }));
  };

  const textOf = (operation: HeadOperation) => {
    const value = head[operation.part]?.[operation.name] ?? operation.fallback;
    const font = recent.find(({ fontGuid }) => fontGuid === fontName(value));
    return font?.fontTitle ?? fontName(value);
  };

  return (
    <FloatingPanel
      label={kordoL10n.t('Rename Table Header')}
      anchor={props.anchor}
      placement="top-start"
      className={classes.handlesOperateContainer}
      toggle=".menucontainer"
      onClose={onClose}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press elsewhere in the panel closes its lists. */}
      <div onMouseDown={() => dispatchToStore(cleanupAllMenus())}>
        <div className={classes.handlesInputContainer}>
          <input
            ref={field}
            {...{ inputtype: 'table' }}
            value={head.text}
            aria-label={kordoL10n.t('Rename Table Header')}
            aria-invalid={props.isTextOverflow}
            onChange={event => onTitle(event.target.value)}
            onKeyDown={event => {
              if (event.key === 'Enter' && !event.nativeEvent.isComposing) onClose();
            }}
          />
          {props.isTextOverflow && (
            <span role="alert" className={classes.textoverflowtips}>{`超过 ${longestTitle} 字!`}</span>
          )}
        </div>
        <div className={classes.handlesOperate} role="toolbar">
          {headOperations.map((group, i) => (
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
                  onClick={event =>
                    operation.choices
                      ? open(operation, event.currentTarget)
                      : onStyle(toggleHeadStyle(head, operation))
                  }
                >
                  {operation.icon ? <Icon icon={operation.icon} size={18} /> : textOf(operation)}
                  {operation.choices && <Icon icon={commonIcons.chevronDown} size={10} />}
                </button>
              ))}
            </div>
          ))}
        </div>
        <label className={classes.handleApplyAll}>
          <input
            type="checkbox"
            checked={props.applyAll}
            onChange={event => onApplyAll(event.target.checked)}
          />
          {kordoL10n.t('Apply Format To All')}
        </label>
      </div>
    </FloatingPanel>
  );
}
