/*
 * Sets the font size as a mark and reports the size at the selection as a plain number in a
 * string. The mark keeps number and unit apart. On Windows sizes are exchanged in points but
 * stored in pixels, so setting and querying convert in opposite directions. Without a stored mark
 * at the caret, the query measures the rendered text.
 */
import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { ptToPx, pxToPt } from '../../base/looks/fonts';
import { addMarkToSelection, removeMarkFromSelection } from './applyMark';

interface FontSize {
  value: number;
  unit: string;
}

function parseFontSize(text: string): FontSize {
  // "12.5pt" gives 12.5 and "pt", "14" gives 14 and "px"; text without a leading number gives NaN,
  // which callers must handle.
  return { value: Number.parseFloat(text), unit: text.replace(/^[\d+\-.\s]*/, '').trim() || 'px' };
}

/** The size that the text at the selection is shown with. */
function shownFontSize(view: EditorView): FontSize {
  const { $from, empty } = view.state.selection;
  // A caret behind text is moved one back, so that at a border between two sizes the text in front
  // of it is measured.
  const pos = empty && $from.nodeBefore?.isText ? $from.pos - 1 : $from.pos;
  const { node, offset } = view.domAtPos(pos);
  // The position may also lie in an element, where the offset names a child; behind the last child
  // the element itself is taken.
  const at = node.nodeType === Node.TEXT_NODE ? node.parentElement : (node.childNodes[offset] ?? node);
  const element = at instanceof Element ? at : at?.parentElement;
  return parseFontSize(element ? getComputedStyle(element).fontSize : '');
}

export const fontSizeCommand: CommandModule = {
  execCommand({ value, state, dispatch }) {
    const type = state.schema.marks.fontsize;
    const size = value ? parseFontSize(String(value)) : undefined;
    if (size && Number.isNaN(size.value)) return false;
    if (!dispatch) return true;
    if (size && platform.getIsWin()) {
      size.value = ptToPx(size.value);
      size.unit = 'px';
    }
    dispatch(size ? addMarkToSelection(state, type.create(size)) : removeMarkFromSelection(state, type));
    return true;
  },
  queryCommandValue({ view }) {
    const { selection, storedMarks, schema } = view.state;
    const atCaret = selection instanceof TextSelection && selection.empty;
    if (atCaret && selection.$from.parent.type.name === 'codeblock') return '';
    const stored = selection.empty ? schema.marks.fontsize.isInSet(storedMarks ?? []) : undefined;
    const { value, unit } = (stored?.attrs as FontSize | undefined) ?? shownFontSize(view);
    const size = platform.getIsWin() && unit === 'px' ? pxToPt(value) : Number(value);
    // Zero and NaN, as when no element was found, both give an empty string.
    return size ? String(size) : '';
  },
};
