/*
 * Draws the row above the outline: two tabs for switching the view, and the tools that act on the
 * node being edited or on the selection. A table describes the tools and one button component
 * renders each entry, asking the store whether it is enabled. A resize observer turns the row's
 * width into the index of the last tool that fits; later tools are marked as overflowed in the row
 * and drawn a second time in the menu under "»".
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { indentIcons } from '../chrome/indentIcons';
import {
  byButton,
  handleDecreaseIndent,
  handleIncreaseIndent,
  onEdited,
  stepByToolbar,
} from '../editing/nodeChanges';
import { i18n } from '../i18n';
import { batchRemoveNodes } from '../store/actions';
import { appStore } from '../store/appStore';
import { hasSelection, type OutlineState } from '../store/OutlineState';
import { report, track, trackInNote } from '../store/report';
import { canRedo, canUndo, readonlySelector } from '../store/selectors';
import { deleteEdited } from './deleteEdited';
import './toolbar.css';
import { OVERFLOWED_TOOLBAR_ITEM_CLASS, TOOLBAR_ITEM_CLASSNAME } from '../constants';

const { getState, dispatch } = appStore;
/**
 * Pixels that one tool takes up in the row. The observer below divides by it, so it has to agree
 * with the styled width or the cut falls in the wrong place.
 */
const buttonWidth = 54;

/**
 * The node being edited comes first: a selection is removed only when no node is open, and with
 * neither nothing happens.
 */
function remove(): void {
  const { editNodeId } = getState();
  if (editNodeId) deleteEdited(editNodeId);
  else if (hasSelection(getState())) dispatch(batchRemoveNodes());
}

interface Tool {
  /**
   * A key for `i18n`, used for the title and the accessible name alike.
   */
  tooltip: string;
  /** Names the button on the page. */
  id: string;
  icon: IconSymbol;
  run: () => void;
  /** Said to the note that the outline is a block of. */
  label?: string;
  /**
   * Asked again when the store changes; a readonly outline disables the button whatever this
   * returns.
   */
  isEnabled: (state: OutlineState) => boolean;
}

/**
 * The order here is the order on the page, and the tools at the end are the first to overflow.
 */
const tools: readonly Tool[] = [
  {
    tooltip: 'Toolbar.undo',
    id: 'undo',
    icon: mindMapIcons.undo,
    run: () => stepByToolbar('undo'),
    label: 'tab_with_repeal',
    isEnabled: canUndo,
  },
  {
    tooltip: 'Toolbar.redo',
    id: 'redo',
    icon: mindMapIcons.redo,
    run: () => stepByToolbar('redo'),
    label: 'tab_with_back',
    isEnabled: canRedo,
  },
  {
    tooltip: 'Toolbar.indent.increase',
    id: 'indent--increase',
    icon: indentIcons.increase,
    run: onEdited(handleIncreaseIndent),
    label: 'tab_with_indent',
    // The toolbar record starts out empty, so a flag that nobody has set reads as undefined and
    // leaves the button disabled.
    isEnabled: ({ toolbar }) => toolbar.couldIncreaseIndent,
  },
  {
    tooltip: 'Toolbar.indent.decrease',
    id: 'indent--decrease',
    icon: indentIcons.decrease,
    run: onEdited(handleDecreaseIndent),
    label: 'tab_with_outdent',
    isEnabled: ({ toolbar }) => toolbar.couldDecreaseIndent,
  },
  {
    tooltip: 'Toolbar.addLink',
    id: 'link',
    icon: mindMapIcons.link,
    run: onEdited(id => report('editRelatedUrl', id)),
    isEnabled: ({ toolbar }) => toolbar.couldAddLink,
  },
  {
    tooltip: 'Toolbar.deleteNode',
    id: 'delete',
    icon: mindMapIcons.trash,
    run: remove,
    label: 'tab_with_delete',
    isEnabled: state => hasSelection(state) || state.toolbar.couldDeleteNode,
  },
];

function ToolButton({
  tooltip,
  id,
  icon,
  run,
  label,
  isEnabled,
  isOverflowed,
}: Tool & { isOverflowed?: boolean }) {
  // The selector yields a plain boolean, so a store change redraws the button only when that
  // answer flips.
  const enabled = useSelector((state: OutlineState) => !readonlySelector(state) && isEnabled(state));
  return (
    <button
      type="button"
      className={`${TOOLBAR_ITEM_CLASSNAME} ${isOverflowed ? OVERFLOWED_TOOLBAR_ITEM_CLASS : ''}`}
      data-id={id}
      title={i18n.getString(tooltip)}
      aria-label={i18n.getString(tooltip)}
      disabled={!enabled}
      onClick={() => {
        // The tool runs first: if it throws, the note is told nothing.
        run();
        if (label) trackInNote(label);
      }}
    >
      <Icon icon={icon} size={18} />
    </button>
  );
}

/**
 * Without an event manager the click is still reported, but no change of mode is sent.
 */
function showMindMap(): void {
  const { module, eventManager } = getState();
  if (module) trackInNote('tab_with_mindmap');
  else track('click_topbar_switch_mindmap', 'mode', '');
  byButton(() => eventManager?.dispatch('changeMode', 'mindmap'));
}

/** A press leaves the caret in the text that the tools act on. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/**
 * `mode` picks both texts and marks the current tab. The outline's tab gets no handler, as its
 * view is the one already shown.
 */
function Tab({ mode, icon, onClick }: { mode: string; icon: IconSymbol; onClick?: () => void }) {
  return (
    <button
      type="button"
      className="outline__tab"
      title={i18n.getString(`Toolbar.${mode}.tooltip`)}
      aria-current={mode === 'outline' || undefined}
      onClick={onClick}
    >
      <Icon icon={icon} size={18} />
      {i18n.getString(`Toolbar.${mode}`)}
    </button>
  );
}

/** The desktop's tools, above the outline. Those that find no room show while the pointer is on "»". */
export function Toolbar() {
  const section = useRef<HTMLDivElement>(null);
  const [lastVisibleIndex, setLastVisibleIndex] = useState(tools.length - 1);
  useEffect(() => {
    // A width of 200 gives floor(200 / 54) - 1 = 2: tools 0 to 2 stay and the other three
    // overflow. Below 54 the result is -1 and the whole row moves into the menu.
    const observer = new ResizeObserver(([{ contentRect }]) =>
      setLastVisibleIndex(Math.floor(contentRect.width / buttonWidth) - 1),
    );
    if (section.current) observer.observe(section.current);
    return () => observer.disconnect();
  }, []);
  return (
    <div className="outline__top-toolbar" role="toolbar" data-outline-chrome onMouseDown={keepFocus}>
      <Tab mode="mindmap" icon={mindMapIcons.layout} onClick={showMindMap} />
      <Tab mode="outline" icon={mindMapIcons.outline} />
      <div ref={section} className="outline__top-tools">
        {tools.map((tool, i) => (
          <ToolButton key={tool.id} {...tool} isOverflowed={i > lastVisibleIndex} />
        ))}
      </div>
      <div className="outline__more">
        {lastVisibleIndex < tools.length - 1 && (
          <>
            <button type="button" aria-label={i18n.getString('Toolbar.more')} aria-haspopup="true">
              »
            </button>
            <div className="outline__more-tools">
              {tools.slice(lastVisibleIndex + 1).map(tool => (
                <ToolButton key={tool.id} {...tool} />
              ))}
            </div>
          </>
        )}
      </div>
    </div>
  );
}
