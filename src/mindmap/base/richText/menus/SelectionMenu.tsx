/*
 * Shows the bar of formats over the text being edited and keeps it within the window. The mode
 * picks which ids appear and in what order, useMenuItems supplies what each button does, and
 * FormatBar draws them. The place is measured once the bar is visible, and again when the window
 * is resized.
 */
import { useLayoutEffect, useRef } from 'react';
import { Range } from 'slate';
import { useSlate } from 'slate-react';
import type { EditorProps } from '../EditorProps';
import { FormatBar } from './FormatBar';
import classes from './formatBar.module.css';
import { type MenuItemId, useMenuItems } from './useMenuItems';

const marks: MenuItemId[] = ['setColor', 'setBold', 'setItalic', 'setUnderline', 'setStrikethrough'];

/**
 * The order here is the order of the buttons. A flowchart gets no AI button, whatever showAI says.
 */
function itemsOf({ noteMode, showAI }: EditorProps): MenuItemId[] {
  if (noteMode === 'flowchart') return ['setFontsize', ...marks, 'setAlignType'];
  const alignments: MenuItemId[] =
    noteMode === 'mindmap' ? ['setAlignLeft', 'setAlignCenter', 'setAlignRight'] : [];
  return [...(showAI ? (['AI'] as const) : []), ...marks, ...alignments, 'setList'];
}

/** Over the text where there is room, else below it, and never beside the window. */
function place(bar: HTMLElement, distance: number): void {
  const host = bar.offsetParent;
  if (!(host instanceof HTMLElement)) return;
  const { top, left, width } = host.getBoundingClientRect();
  // The map's text box is zoomed with the map.
  const scale = width / host.offsetWidth || 1;
  // Window pixels are divided by the scale because left and top are set inside the zoomed host.
  // With scale 1, a window of 1200, a host at 900 and a bar of 400, room is -130, so the bar moves
  // 130 to the left.
  const room = (window.innerWidth - 30 - left) / scale - bar.offsetWidth;
  // The outer maximum wins when the bar is too wide for both edges: its left end stays 8 pixels
  // inside the window.
  bar.style.left = `${Math.max((8 - left) / scale, Math.min(0, room))}px`;
  // At scale 2 and distance 70 the host must begin at least 148 pixels down, or the bar goes below
  // it.
  bar.style.top = top >= distance * scale + 8 ? `${-distance}px` : 'calc(100% + 12px)';
}

/** The bar of formats over the text that is being written. */
export function SelectionMenu(props: EditorProps) {
  const editor = useSlate();
  const items = useMenuItems(editor, props);
  const bar = useRef<HTMLDivElement>(null);
  const { selection } = editor;
  // In a mindmap a mere caret is enough; elsewhere some text must be selected.
  const isVisible = selection !== null && (props.noteMode === 'mindmap' || Range.isExpanded(selection));
  const distance = props.noteMode === 'outline' ? 60 : 70;

  // A layout effect runs before the browser paints, so the bar isn't seen first in a wrong place.
  useLayoutEffect(() => {
    const element = bar.current;
    if (!element || !isVisible) return;
    const follow = () => place(element, distance);
    follow();
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, [isVisible, distance]);

  return (
    <FormatBar
      ref={bar}
      items={itemsOf(props).map(id => ({ id, ...items[id] }))}
      tooltips="bottom"
      isVisible={isVisible}
      className={classes.floating}
      style={props.customMenuStyle}
    />
  );
}
