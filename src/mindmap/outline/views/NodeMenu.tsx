/*
 * Shows a button beside the node being written, and the menu it opens: line types, marks, text
 * colour, finishing and deleting. The open state belongs to the caller, while the menu remembers
 * by itself which item was pressed last. Formats go through the open editor: the whole text is
 * selected, changed, and the caret put at its start. Line types change that editor directly,
 * whereas marks and finishing run as commands from the store. Presses inside the area are kept
 * from moving the focus, so the text stays open while the menu is used.
 */
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Editor, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import { Icon } from '../../../common/ui/icons/Icon';
import { setLineType } from '../../base/richText/lists';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { whenComposed } from '../../base/richText/typing/finishComposing';
import { ColorPicker } from '../../base/ui/ColorPicker';
import { closeByEscape } from '../../base/ui/closeByEscape';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { isFinishedActive } from '../commands/formatting';
import { handleDeleteNode } from '../editing/nodeChanges';
import { appStore, openEditor } from '../store/appStore';
import { track } from '../store/report';
import { isDarkTheme } from '../themeFor';
import './nodeMenu.css';
import { EditFinished, EditNodeMark } from '../constants';

const log = (label: string) => track('pointmenu', label, 'outline_mode');

/**
 * Looks the command up in the store at the time of the call. Without commands, or with a name that
 * isn't among them, nothing happens. A value is passed on as JSON.
 */
function run(command: string, value?: object): void {
  const execs = appStore.getState().commands?.execs ?? {};
  // Asking for an own property keeps inherited names, such as toString, from being called as
  // commands.
  if (Object.hasOwn(execs, command)) execs[command](command, (value && JSON.stringify(value)) as never);
}

/** Formats act on the whole text; writing goes on at its start. */
function onWholeText(change: (editor: RichTextEditor) => void): void {
  // Without an open editor there is nothing to format, and the press has no effect beyond its log
  // entry.
  const editor = openEditor();
  if (!editor) return;
  whenComposed({ editor, life: appStore.getState().life }, () => {
    // In Slate the empty path stands for the whole document, so the change meets all of the text.
    Transforms.select(editor, []);
    change(editor);
    // Without this the whole text would stay selected, and the next key typed would replace it.
    Transforms.select(editor, Editor.start(editor, []));
    ReactEditor.focus(editor);
    return true;
  });
}

/**
 * Returns the handler instead of running it, so that the table below can hold it. Log label and
 * type may differ: the paragraph entry logs text but sets paragraph.
 */
const setType = (type: string, label: string) => () => {
  log(label);
  onWholeText(editor => setLineType(editor, type));
};

/**
 * The command isn't given an editor, so it relies on the selection that onWholeText has just made.
 * For bold it receives {"format":"bold"}, since JSON leaves out an undefined value.
 */
const setMark = (format: string, value?: string) => () => {
  log(format);
  onWholeText(() => run(EditNodeMark, { format, value }));
};

/**
 * An entry shows its icon if it has one, else its sign, else its tooltip text. The ids also serve
 * as names for the pressed state, so they must differ from finished, color and delete.
 */
const formats = [
  { id: 'h1', tooltipText: 'H1', run: setType('h1', 'h1') },
  { id: 'h2', tooltipText: 'H2', run: setType('h2', 'h2') },
  { id: 'h3', tooltipText: 'H3', run: setType('h3', 'h3') },
  { id: 'paragraph', tooltipText: '文字', sign: 'T', run: setType('paragraph', 'text') },
  { id: 'bold', tooltipText: '加粗', icon: mindMapIcons.bold, run: setMark('bold') },
  { id: 'italic', tooltipText: '斜体', icon: mindMapIcons.italic, run: setMark('italic') },
  { id: 'underline', tooltipText: '下划线', icon: mindMapIcons.underline, run: setMark('underline') },
] as const;

/** Moves a panel up and to the left as far as it would hang out of the window. */
function useInWindow(isShown: boolean) {
  const panel = useRef<HTMLDivElement>(null);
  // A layout effect runs before the browser paints, so the panel isn't seen jumping.
  useLayoutEffect(() => {
    if (!isShown || !panel.current) return;
    const { top, bottom, left, right } = panel.current.getBoundingClientRect();
    // Keeps 8 pixels free below. In a window 800 high, a panel from 500 to 850 moves up by 850 + 8
    // - 800 = 58. If its top were at 30, it would move by 30 only, so that its beginning stays in
    // sight.
    const topDis = Math.min(bottom + 8 - window.innerHeight, top);
    if (topDis > 0) panel.current.style.marginTop = `${-topDis}px`;
    // The same sideways, but measured against clientWidth, which leaves out a scrollbar.
    const leftDis = Math.min(right + 8 - document.documentElement.clientWidth, left);
    if (leftDis > 0) panel.current.style.marginLeft = `${-leftDis}px`;
  }, [isShown]);
  return panel;
}

function Menu({ id, closeMenu }: { id: string; closeMenu: () => void }) {
  // Holds a single name, so pressing another item also takes the colour panel away.
  const [active, setActive] = useState('');
  const panel = useInWindow(true);
  // The colour panel is in the document only while its item is active, so it has to be measured
  // when that begins.
  const colours = useInWindow(active === 'color');
  // The props that all the items share. An item without an action, like the colour one, just
  // becomes active.
  const item = (name: string, action?: () => void) => ({
    type: 'button' as const,
    'data-active': active === name || undefined,
    onClick: () => {
      setActive(name);
      action?.();
    },
  });
  const finish = () => {
    const editor = openEditor();
    // Read before the command runs, as the label depends on the state that the press is about to
    // change: a finished text logs undone.
    log(editor && isFinishedActive(editor) ? 'undone' : 'done');
    run(EditFinished);
    closeMenu();
  };
  const remove = () => {
    log('delete');
    handleDeleteNode(id);
  };
  return (
    <div ref={panel} className="outline__node-menu" role="menu">
      <div className="outline__node-formats">
        {formats.map(format => (
          <button
            key={format.id}
            className="topItem"
            aria-label={format.tooltipText}
            {...item(format.id, format.run)}
          >
            {'icon' in format ? (
              <Icon icon={format.icon} size={16} />
            ) : 'sign' in format ? (
              format.sign
            ) : (
              format.tooltipText
            )}
          </button>
        ))}
        <button className="topItem" aria-label="完成" {...item('finished', finish)}>
          <Icon icon={mindMapIcons.check} size={16} />
        </button>
      </div>
      <button className="bottomItem" {...item('color')}>
        <Icon icon={mindMapIcons.textColor} size={15} />
        文字颜色
      </button>
      <button className="bottomItem" {...item('delete', remove)}>
        <Icon icon={mindMapIcons.trash} size={15} />
        删除
      </button>
      {active === 'color' && (
        <div ref={colours} className="outline__node-colours">
          <ColorPicker
            darkmode={isDarkTheme(appStore.getState().theme)}
            onSetColorHandle={colour => setMark('color', colour)()}
          />
        </div>
      )}
    </div>
  );
}

/** A press here leaves the caret in the text, and the text open. */
const keepEditing = (event: MouseEvent) => {
  // The default action of a mouse press would move the focus to the button and away from the
  // editor.
  event.preventDefault();
  event.stopPropagation();
};

function NodeMenuEntrance({ isOpen, clickHandle }: { isOpen: boolean; clickHandle(): void }) {
  return (
    <button
      type="button"
      className="outline__node-menu-entrance"
      aria-label="…"
      aria-haspopup="menu"
      aria-expanded={isOpen}
      onClick={() => {
        clickHandle();
        log('entrance');
      }}
    />
  );
}

interface NodeMenuProps {
  id: string;
  isOpen: boolean;
  setOpen(isOpen: boolean): void;
}

/** The desktop's menu for the node being written, and the button that opens it. */
export function NodeMenu({ id, isOpen, setOpen }: NodeMenuProps) {
  const area = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isOpen) return;
    // The area includes the entrance button. A press on that isn't a leave; otherwise the press
    // would close the menu and the click after it would open it again.
    const leave = ({ target }: Event) => !area.current?.contains(target as Node) && setOpen(false);
    // Listening in the capture phase catches the press even if an element further down stops it.
    // Removing the listener needs the same flag.
    document.addEventListener('pointerdown', leave, true);
    const untie = closeByEscape(() => setOpen(false));
    // Runs on closing as well as on unmounting, so neither listener outlives the open menu.
    return () => {
      untie();
      document.removeEventListener('pointerdown', leave, true);
    };
  }, [isOpen, setOpen]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the press itself does nothing here.
    <div ref={area} className="outline__node-menu-area" data-outline-chrome onMouseDown={keepEditing}>
      <NodeMenuEntrance isOpen={isOpen} clickHandle={() => setOpen(!isOpen)} />
      {isOpen && <Menu id={id} closeMenu={() => setOpen(false)} />}
    </div>
  );
}
