import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Editor, Transforms } from 'slate';
import { ReactEditor } from 'slate-react';
import { Icon } from '../../../common/ui/icons/Icon';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { liftOutOfLists } from '../../base/richText/richTextCommands';
import { ColorPicker } from '../../base/ui/ColorPicker';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { isFinishedActive } from '../commands/formatting';
import { removeAndGoUp } from '../editing/nodeChanges';
import { appStore } from '../store/appStore';
import { track } from '../store/report';
import { isDarkTheme } from '../themeFor';
import './nodeMenu.css';
import { EditFinished, EditNodeMark } from '../constants';

const log = (label: string) => track('pointmenu', label, 'outline_mode');

function run(command: string, value?: object): void {
  const execs = appStore.getState().commands?.execs ?? {};
  if (Object.hasOwn(execs, command)) execs[command](command, (value && JSON.stringify(value)) as never);
}

/** Formats act on the whole text; writing goes on at its start. */
function onWholeText(change: (editor: RichTextEditor) => void): void {
  const { editor } = appStore.getState();
  if (!editor) return;
  Transforms.select(editor, []);
  change(editor);
  Transforms.select(editor, Editor.start(editor, []));
  ReactEditor.focus(editor);
}

const setType = (type: string, label: string) => () => {
  log(label);
  onWholeText(editor => {
    liftOutOfLists(editor);
    Transforms.setNodes(editor, { type });
  });
};

const setMark = (format: string, value?: string) => () => {
  log(format);
  onWholeText(() => run(EditNodeMark, { format, value }));
};

const formats = [
  { id: 'h1', text: 'H1', run: setType('h1', 'h1') },
  { id: 'h2', text: 'H2', run: setType('h2', 'h2') },
  { id: 'h3', text: 'H3', run: setType('h3', 'h3') },
  { id: 'paragraph', text: '文字', sign: 'T', run: setType('paragraph', 'text') },
  { id: 'bold', text: '加粗', icon: mindMapIcons.bold, run: setMark('bold') },
  { id: 'italic', text: '斜体', icon: mindMapIcons.italic, run: setMark('italic') },
  { id: 'underline', text: '下划线', icon: mindMapIcons.underline, run: setMark('underline') },
] as const;

/** Moves a panel up as far as it would hang out of the window. */
function useInWindow(isShown: boolean) {
  const panel = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (!isShown || !panel.current) return;
    const { top, bottom } = panel.current.getBoundingClientRect();
    const lift = Math.min(bottom + 8 - window.innerHeight, top);
    if (lift > 0) panel.current.style.marginTop = `${-lift}px`;
  }, [isShown]);
  return panel;
}

function Menu({ id, onClose }: { id: string; onClose: () => void }) {
  const [active, setActive] = useState('');
  const panel = useInWindow(true);
  const colours = useInWindow(active === 'color');
  const item = (name: string, action?: () => void) => ({
    type: 'button' as const,
    'data-active': active === name || undefined,
    onClick: () => {
      setActive(name);
      action?.();
    },
  });
  const finish = () => {
    const { editor } = appStore.getState();
    log(editor && isFinishedActive(editor) ? 'undone' : 'done');
    run(EditFinished);
    onClose();
  };
  const remove = () => {
    log('delete');
    removeAndGoUp(id);
  };
  return (
    <div ref={panel} className="outline__node-menu" role="menu">
      <div className="outline__node-formats">
        {formats.map(format => (
          <button
            key={format.id}
            title={format.text}
            aria-label={format.text}
            {...item(format.id, format.run)}
          >
            {'icon' in format ? (
              <Icon icon={format.icon} size={16} />
            ) : 'sign' in format ? (
              format.sign
            ) : (
              format.text
            )}
          </button>
        ))}
        <button title="完成" aria-label="完成" {...item('finished', finish)}>
          <Icon icon={mindMapIcons.check} size={16} />
        </button>
      </div>
      <button className="outline__node-action" {...item('color')}>
        <Icon icon={mindMapIcons.textColor} size={16} />
        文字颜色
      </button>
      <button className="outline__node-action" {...item('delete', remove)}>
        <Icon icon={mindMapIcons.trash} size={16} />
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
  event.preventDefault();
  event.stopPropagation();
};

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
    const leave = ({ target }: Event) => !area.current?.contains(target as Node) && setOpen(false);
    document.addEventListener('pointerdown', leave, true);
    return () => document.removeEventListener('pointerdown', leave, true);
  }, [isOpen, setOpen]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the press itself does nothing here.
    <div ref={area} className="outline__node-menu-area" data-outline-chrome onMouseDown={keepEditing}>
      <button
        type="button"
        className="outline__node-menu-entrance"
        aria-label="…"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => {
          setOpen(!isOpen);
          log('entrance');
        }}
      />
      {isOpen && <Menu id={id} onClose={() => setOpen(false)} />}
    </div>
  );
}
