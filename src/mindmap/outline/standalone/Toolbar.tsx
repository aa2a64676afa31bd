import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { indentIcons } from '../chrome/indentIcons';
import { decreaseIndent, increaseIndent, stepThroughHistory } from '../editing/nodeChanges';
import { batchRemoveNodes } from '../store/actions';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { track, trackInNote } from '../store/track';
import { deleteEdited } from './deleteEdited';
import { textOf } from './texts';
import './toolbar.css';

const { getState, dispatch } = appStore;
const buttonWidth = 54;

const onEdited = (change: (id: string) => unknown) => () => {
  const { editNodeId } = getState();
  if (editNodeId) change(editNodeId);
};

function remove(): void {
  const { editNodeId, selectedGroup } = getState();
  if (editNodeId) deleteEdited(editNodeId);
  else if (selectedGroup.size) dispatch(batchRemoveNodes());
}

interface Tool {
  name: Parameters<typeof textOf>[0];
  /** Names the button on the page. */
  id: string;
  icon: IconSymbol;
  run: () => void;
  /** Said to the note that the outline is a block of. */
  label?: string;
  isEnabled: (state: OutlineState) => boolean;
}

const isEditing = ({ editNodeId }: OutlineState) => Boolean(editNodeId);

const tools: readonly Tool[] = [
  {
    name: 'undo',
    id: 'undo',
    icon: mindMapIcons.undo,
    run: () => stepThroughHistory('undo'),
    label: 'tab_with_repeal',
    isEnabled: ({ past, hasWrittenText }) => past.length > 0 || hasWrittenText,
  },
  {
    name: 'redo',
    id: 'redo',
    icon: mindMapIcons.redo,
    run: () => stepThroughHistory('redo'),
    label: 'tab_with_back',
    isEnabled: ({ future }) => future.length > 0,
  },
  {
    name: 'increase',
    id: 'indent--increase',
    icon: indentIcons.increase,
    run: onEdited(increaseIndent),
    label: 'tab_with_indent',
    isEnabled: ({ toolbar }) => toolbar.couldIncreaseIndent,
  },
  {
    name: 'decrease',
    id: 'indent--decrease',
    icon: indentIcons.decrease,
    run: onEdited(decreaseIndent),
    label: 'tab_with_outdent',
    isEnabled: ({ toolbar }) => toolbar.couldDecreaseIndent,
  },
  {
    name: 'link',
    id: 'link',
    icon: mindMapIcons.link,
    run: onEdited(id => getState().eventManager?.dispatch('editRelatedUrl', id)),
    isEnabled: isEditing,
  },
  {
    name: 'delete',
    id: 'delete',
    icon: mindMapIcons.trash,
    run: remove,
    label: 'tab_with_delete',
    isEnabled: state =>
      state.selectedGroup.size > 0 || (isEditing(state) && state.editNodeId !== state.data.id),
  },
];

function ToolButton({ name, id, icon, run, label, isEnabled }: Tool) {
  const enabled = useSelector(isEnabled);
  return (
    <button
      type="button"
      className="outline__toolbar-item"
      data-id={id}
      title={textOf(name)}
      aria-label={textOf(name)}
      disabled={!enabled}
      onClick={() => {
        run();
        if (label) trackInNote(label);
      }}
    >
      <Icon icon={icon} size={18} />
    </button>
  );
}

function showMindMap(): void {
  const { module, eventManager } = getState();
  if (module) trackInNote('tab_with_mindmap');
  else track('click_topbar_switch_mindmap', 'mode', '');
  eventManager?.dispatch('changeMode', 'mindmap');
}

/** A press leaves the caret in the text that the tools act on. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/** The desktop's tools, above the outline. Those that find no room wait behind the last button. */
export function Toolbar() {
  const section = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState(tools.length);
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    const observer = new ResizeObserver(([{ contentRect }]) => {
      const fitting = Math.floor(contentRect.width / buttonWidth);
      // The button for the others needs room itself.
      setRoom(fitting >= tools.length ? tools.length : Math.max(fitting - 1, 0));
    });
    if (section.current) observer.observe(section.current);
    return () => observer.disconnect();
  }, []);
  const hidden = tools.slice(room);
  return (
    <div className="outline__top-toolbar" role="toolbar" data-outline-chrome onMouseDown={keepFocus}>
      <button type="button" onClick={showMindMap}>
        {textOf('mindmap')}
      </button>
      <button type="button" aria-current="true">
        {textOf('outline')}
      </button>
      <div ref={section} className="outline__top-tools">
        {tools.slice(0, room).map(tool => (
          <ToolButton key={tool.id} {...tool} />
        ))}
        {hidden.length > 0 && (
          <button
            type="button"
            className="outline__toolbar-item"
            aria-label={textOf('more')}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            »
          </button>
        )}
      </div>
      {isOpen && hidden.length > 0 && (
        <div className="outline__more-tools">
          {hidden.map(tool => (
            <ToolButton key={tool.id} {...tool} />
          ))}
        </div>
      )}
    </div>
  );
}
