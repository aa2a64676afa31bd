/*
 * Draws a bar of format buttons that follows the editor's selection and applies changes to it.
 * `useSlate` draws it anew when the editor changes, which keeps the pressed states current, while
 * a layout effect places the bar when it is mounted and when its visibility flips. Mark, alignment
 * and list buttons go through `run`: change the text, close the open panel, then tell
 * `onMenuClick`. The colour picker and the AI button report by themselves. The bar stays in the
 * page while hidden, so that it can be measured.
 */
import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { Range } from 'slate';
import { useSlate } from 'slate-react';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { textIcons } from '../../../common/ui/icons/textIcons';
import { ColorPicker } from '../ui/ColorPicker';
import type { EditorProps } from './EditorProps';
import type { RichTextEditor } from './RichTextEditor';
import { isBlockActive, isMarkActive, toggleBlock, toggleMark } from './richTextCommands';
import classes from './selectionMenu.module.css';

/**
 * `kind` serves as the mark's name in the editor, as the key of its icon and as what `onMenuClick`
 * is told, so the three must agree.
 */
const marks = [
  { id: 'setBold', kind: 'bold', title: '加粗' },
  { id: 'setItalic', kind: 'italic', title: '斜体' },
  { id: 'setUnderline', kind: 'underline', title: '下划线' },
  { id: 'setStrikethrough', kind: 'strikethrough', title: '删除线' },
] as const;
const alignments = [
  { id: 'setAlignLeft', value: 'left', title: '左对齐' },
  { id: 'setAlignCenter', value: 'center', title: '居中对齐' },
  { id: 'setAlignRight', value: 'right', title: '右对齐' },
] as const;
const lists = [
  { value: 'bulleted-list', title: '无序列表', icon: textIcons.bulletedList },
  { value: 'numbered-list', title: '有序列表', icon: textIcons.numberedList },
] as const;

interface ItemProps {
  id?: string;
  title: string;
  icon: IconSymbol;
  isActive?: boolean;
  onClick: () => void;
  children?: ReactNode;
}

function Item({ id, title, icon, isActive = false, onClick, children }: ItemProps) {
  return (
    <button
      type="button"
      id={id}
      title={title}
      aria-label={title}
      aria-pressed={isActive}
      className={classes.item}
      onClick={onClick}
    >
      <Icon icon={icon} size={18} />
      {children}
    </button>
  );
}

/**
 * Pixels that must be free over the bar for a panel to open upwards. With the text at 300 and a
 * distance of 48, 252 are free and it does; at 280 only 232 are, and it goes below the text.
 */
const panelHeight = 240;

/** A press on the menu leaves the caret in the text. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

/** The bar of formats over the text that is being written. */
export function SelectionMenu({ noteMode, showAI, onMenuClick, customMenuStyle, theme }: EditorProps) {
  const editor = useSlate() as RichTextEditor;
  // One state for both panels, so opening one closes the other.
  const [open, setOpen] = useState<'colour' | 'list'>();
  // Paints the swatch with the last colour picked here; it isn't read from the selected text.
  const [colour, setColour] = useState('#4D4D4D');
  const bar = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<CSSProperties>({});
  const [panelPlace, setPanelPlace] = useState<CSSProperties>({});
  const { selection } = editor;
  const isMindMap = noteMode === 'mindmap';
  // In a mind map a bare caret is enough; elsewhere some text must be selected. Without a
  // selection the bar is hidden in both, and `Range.isExpanded` isn't reached with null.
  const isVisible = Boolean(selection) && (isMindMap || Range.isExpanded(selection!));

  // Over the text where there is room, else below it, and never beside the window.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text box may have moved since the last show.
  useLayoutEffect(() => {
    const element = bar.current;
    const host = element?.offsetParent?.getBoundingClientRect();
    if (!element || !host) return;
    const { offsetWidth } = element;
    const distance = isMindMap ? 54 : 48;
    // Offsets count from the host, hence the subtraction of `host.left`. With the host at 900, a
    // window of 1000 and a bar of 300, left is -208: the bar spans 692 to 992. The outer `max`
    // wins for a bar too wide for the window, which then starts at 8 and runs over on the right.
    const left = Math.max(8 - host.left, Math.min(0, window.innerWidth - 8 - host.left - offsetWidth));
    const isAbove = host.top >= distance + 8;
    // With the text at 100 and a distance of 48, the bar fits above, as 100 is at least 56. Only
    // 52 remain over it, so for a text 30 high the panel gets top 86: counted from the bar at -48
    // that is 38, 8 below the text.
    setPlace({ top: isAbove ? -distance : host.height + 12, left });
    // The panels keep off the text, too.
    if (!isAbove) setPanelPlace({});
    else if (host.top - distance > panelHeight) setPanelPlace({ top: 'auto', bottom: 'calc(100% + 6px)' });
    else setPanelPlace({ top: distance + host.height + 8 });
    if (!isVisible) setOpen(undefined);
  }, [isVisible]);

  // Returns the click handler, so nothing changes while drawing. The change comes first: whoever
  // is told finds the text already changed.
  const run = (change: () => void, kind: string, value?: unknown) => () => {
    change();
    setOpen(undefined);
    onMenuClick?.(kind, value);
  };
  const toggleOpen = (panel: 'colour' | 'list') => () => setOpen(open === panel ? undefined : panel);
  // Sends the whole document's words, not just the selected ones; an empty text sends nothing.
  const writeWithAI = () => {
    const { plain } = editor.serializing();
    if (plain) onMenuClick?.('ai', plain);
  };

  // `customMenuStyle` is spread after the computed place, so a `top` or `left` in it wins.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the press itself does nothing here.
    <div
      ref={bar}
      // The writing of an answer is shown on the AI item, which is found by this name.
      {...{ name: 'SelectedMenuContainer' }}
      className={`${classes.bar} ${isVisible ? '' : classes.hidden}`}
      style={{ ...place, ...customMenuStyle }}
      contentEditable={false}
      onMouseDown={keepFocus}
    >
      {showAI && (
        <button type="button" id="AI" className={`${classes.item} ${classes.ai}`} onClick={writeWithAI}>
          <Icon icon={textIcons.ai} size={18} />
          <span>澜屿 AI</span>
        </button>
      )}
      <Item
        id="setColor"
        title="文字颜色"
        icon={textIcons.textColor}
        isActive={open === 'colour'}
        onClick={toggleOpen('colour')}
      >
        <span className={classes.colour} style={{ background: colour }} />
      </Item>
      {marks.map(({ id, kind, title }) => (
        <Item
          key={id}
          id={id}
          title={title}
          icon={textIcons[kind]}
          isActive={isMarkActive(editor, kind)}
          onClick={run(() => toggleMark(editor, kind), kind)}
        />
      ))}
      {isMindMap &&
        alignments.map(({ id, value, title }) => (
          <Item
            key={id}
            id={id}
            title={title}
            icon={textIcons[value]}
            isActive={isBlockActive(editor, value, 'align')}
            onClick={run(() => toggleBlock(editor, value), 'text-align', value)}
          />
        ))}
      <Item
        id="setList"
        title="列表"
        icon={textIcons.bulletedList}
        isActive={open === 'list'}
        onClick={toggleOpen('list')}
      />
      {open === 'list' && (
        <div className={`${classes.panel} ${classes.lists}`} style={panelPlace}>
          {lists.map(({ value, title, icon }) => (
            <Item
              key={value}
              title={title}
              icon={icon}
              isActive={isBlockActive(editor, value)}
              onClick={run(() => toggleBlock(editor, value), 'list-type', value)}
            >
              <span>{title}</span>
            </Item>
          ))}
        </div>
      )}
      {open === 'colour' && (
        <div className={classes.panel} style={panelPlace}>
          <ColorPicker
            darkmode={theme === 'dark'}
            onSetColorHandle={picked => {
              // Doesn't go through `run`: the panel stays open for another pick, and the report
              // carries no colour value.
              setColour(picked);
              toggleMark(editor, 'color', picked);
              onMenuClick?.('color');
            }}
          />
        </div>
      )}
    </div>
  );
}
