/*
 * Renders a column of buttons from a fixed table of tools. Each button takes from the store
 * whether it is enabled, and on a click runs its action, opens its popover, or both if it has
 * both. Whether a popover is open is kept in the button itself, and a click outside it or Escape
 * closes it. The actions look up the store's state when they run, which lets the table be built
 * once, when the module loads.
 */
import { type MouseEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { PLATFORM } from '../../base/pageConstants';
import { closeByEscape } from '../../base/ui/closeByEscape';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { handleUseAI } from '../ai/outlineAI';
import { TOOLBAR_ITEM_CLASSNAME } from '../constants';
import { handleDecreaseIndent, handleIncreaseIndent, onEdited, stepByToolbar } from '../editing/nodeChanges';
import { i18n } from '../i18n';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { track } from '../store/report';
import {
  aiConfigSelector,
  canRedo,
  canUndo,
  isMindmapInBrimLeafSelector,
  readonlySelector,
  toolbarStatusSelector,
} from '../store/selectors';
import { indentIcons } from './indentIcons';
import { NodeIconGroup } from './NodeIconGroup';

/**
 * Makes a click handler that passes the id it gets from onEdited on to the host under the given
 * event name.
 */
const insertion = (event: string, label: string) =>
  onEdited(id => {
    const { platform, eventManager } = appStore.getState();
    // Affects the tracking alone: the event that is dispatched is the same on each platform.
    const isPicture = event === 'insertImage' && platform === PLATFORM.ZENTOVA;
    track('leftbar', label, isPicture ? 'outline_mode' : 'mindmap_outline');
    eventManager?.dispatch(event, id);
  });

function InsertActionGroup() {
  const hasNoImages = useSelector(isMindmapInBrimLeafSelector);
  const row = (key: string, icon: IconSymbol, run: () => void) => (
    <button type="button" className="outline__insertion" onClick={run}>
      <Icon icon={icon} size={18} />
      {i18n.getString(key)}
    </button>
  );
  return (
    <>
      {row('Toolbar.insertLink', mindMapIcons.link, insertion('editRelatedUrl', 'insert_link'))}
      {!hasNoImages && row('Toolbar.insertImage', mindMapIcons.image, insertion('insertImage', 'insert_pic'))}
    </>
  );
}

interface Tool {
  /**
   * Also picks the enabled state: ToolbarItem reads `could` plus this id from the toolbar status,
   * except for Undo and Redo. A new tool needs a matching entry there or it stays disabled.
   */
  id: string;
  tooltip: string;
  /** Names the button on the page. */
  name: string;
  icon: IconSymbol;
  run?: () => void;
  popover?: ReactNode;
}

const tools: readonly Tool[] = [
  { id: 'AI', tooltip: 'Toolbar.AI', name: 'AI', icon: mindMapIcons.ai, run: handleUseAI },
  {
    id: 'IncreaseIndent',
    tooltip: 'Toolbar.indent.increase',
    name: 'indent--increase',
    icon: indentIcons.increase,
    run: onEdited(handleIncreaseIndent),
  },
  {
    id: 'DecreaseIndent',
    tooltip: 'Toolbar.indent.decrease',
    name: 'indent--decrease',
    icon: indentIcons.decrease,
    run: onEdited(handleDecreaseIndent),
  },
  {
    id: 'AddNodeIcon',
    tooltip: 'Toolbar.addIcon',
    name: 'face',
    icon: mindMapIcons.smile,
    popover: <NodeIconGroup />,
  },
  {
    id: 'InsertSomething',
    tooltip: 'Toolbar.insertSomething',
    name: 'link',
    icon: mindMapIcons.insert,
    popover: <InsertActionGroup />,
  },
  {
    id: 'Undo',
    tooltip: 'Toolbar.undo',
    name: 'undo',
    icon: mindMapIcons.undo,
    run: () => stepByToolbar('undo'),
  },
  {
    id: 'Redo',
    tooltip: 'Toolbar.redo',
    name: 'redo',
    icon: mindMapIcons.redo,
    run: () => stepByToolbar('redo'),
  },
];

/** It stands beside its button, and moves up or down as far as it would hang out of the window. */
function keepInWindow(popover: HTMLElement): void {
  // The margin from the last opening has to go first, or the measurement would include it.
  popover.style.marginTop = '';
  const { top, bottom } = popover.getBoundingClientRect();
  const below = bottom + 8 - window.innerHeight;
  // Keeps 8 pixels free at the edge. In a window 800 high, a bottom at 820 gives 28 and moves the
  // popover up by 28; a top at 2 moves it down by 6. If it is too tall for both, the bottom edge
  // decides.
  const shift = below > 0 ? -below : Math.max(8 - top, 0);
  if (shift) popover.style.marginTop = `${shift}px`;
}

function ToolbarItem({ id, tooltip, name, icon, run, popover }: Tool) {
  const isEnabled = useSelector((state: OutlineState) => {
    if (id === 'Undo') return canUndo(state);
    if (id === 'Redo') return canRedo(state);
    // For IncreaseIndent this reads couldIncreaseIndent; a missing entry counts as disabled.
    return Boolean(toolbarStatusSelector(state)[`could${id}`]);
  });
  const [isOpen, setOpen] = useState(false);
  // Once made, the popover stays, so that it can fade out.
  const [hasOpened, setOpened] = useState(false);
  // Setting state while rendering makes React render again at once, and the check of hasOpened
  // ends that after one round. A popover is thus not built before its first opening.
  if (isOpen && isEnabled && !hasOpened) setOpened(true);
  const [isHinting, setHinting] = useState(false);
  const item = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isOpen) return;
    // Clicks inside the item are left to its own handlers. If this closed the popover on a click
    // on the button, the button's handler could open it again.
    const leave = (event: Event) => !item.current?.contains(event.target as Node) && setOpen(false);
    // Listens in the capture phase, so a click still arrives if a handler further down stops it
    // from bubbling.
    document.addEventListener('click', leave, true);
    const untie = closeByEscape(() => setOpen(false));
    return () => {
      untie();
      document.removeEventListener('click', leave, true);
    };
  }, [isOpen]);
  const panel = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // The panel is there by now: isOpen becomes true just for tools with a popover, and hasOpened
    // means it has been rendered. Running before the browser paints avoids a visible jump.
    if (isOpen && hasOpened) keepInWindow(panel.current!);
  }, [isOpen, hasOpened]);
  const label = i18n.getString(tooltip);
  return (
    <div ref={item} className={`${TOOLBAR_ITEM_CLASSNAME} ${name}${isEnabled ? '' : ' disabled'}`}>
      <button
        type="button"
        id={name}
        aria-label={label}
        aria-disabled={!isEnabled}
        onMouseEnter={() => setHinting(true)}
        onMouseLeave={() => setHinting(false)}
        aria-expanded={popover ? isOpen : undefined}
        onClick={() => {
          setHinting(false);
          // Tools without a popover stay closed; for the others a second click closes it.
          setOpen(Boolean(popover) && !isOpen);
          run?.();
        }}
      >
        <Icon icon={icon} size={20} />
      </button>
      {isHinting && isEnabled && !isOpen && (
        <span className="outline__hint" role="tooltip">
          {label}
        </span>
      )}
      {popover && hasOpened && (
        // biome-ignore lint/a11y/noStaticElementInteractions: what is in it takes keys and clicks.
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
        <div
          ref={panel}
          className={`outline__toolbar-popover${isOpen && isEnabled ? '' : ' hide'}`}
          onClick={() => setOpen(false)}
        >
          {popover}
        </div>
      )}
    </div>
  );
}

/** A press leaves the caret in the text that the tools act on. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/** The desktop's tools for the node being written, at the window's left edge. */
export function ZentovaToolbar() {
  const isHidden = useSelector(readonlySelector);
  // A missing configuration or flag counts as off, and the AI button is then left out instead of
  // being shown disabled.
  const hasAI = useSelector(aiConfigSelector)?.helpMeWriteEnabled === true;
  if (isHidden) return null;
  return (
    <div
      id="outline-toolbar"
      role="toolbar"
      aria-orientation="vertical"
      data-outline-chrome
      onMouseDown={keepFocus}
    >
      {tools.map(tool => (tool.id === 'AI' && !hasAI ? null : <ToolbarItem key={tool.id} {...tool} />))}
    </div>
  );
}
