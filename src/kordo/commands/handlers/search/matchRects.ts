/*
 * Turns a match, given as offsets into the note's whole text, into the boxes it fills on the page.
 * The offsets select text runs, the runs give a DOM range, and the range's client rects are then
 * adjusted for scrolling, framing and zoom. Code blocks take their own path, since their text is
 * laid out by a separate editor.
 */
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../../common/dom/browserChecks';
import { getLogger } from '../../../base/log/logging';
import { editorStore } from '../../../base/store/editorStore';
import { clientRects } from '../../../base/utils/domGeometry';
import { nodeViewInstances } from '../../../base/views/nodeViewInstances';
import { runAt, type TextRun } from './noteText';

const log = getLogger('search');

/** A line box of a match, in page coordinates, with the text that it was found in. */
export interface MatchRect {
  top: number;
  bottom: number;
  left: number;
  right: number;
  width: number;
  height: number;
  string?: string;
  length?: number;
  from?: number;
  to?: number;
}

const sides = ['top', 'bottom', 'left', 'right', 'width', 'height'] as const;

/**
 * Which element holds the scroll position depends on the document's mode; the others read 0 and
 * are passed over.
 */
export const pageScrollTop = (): number =>
  document.body.scrollTop || document.documentElement.scrollTop || window.pageYOffset;

/** How far down a framed page stands in the page around it. */
function frameOffset(): number {
  // Reading a property of a parent page from another origin throws, and the offset then counts as
  // 0.
  try {
    const { MP } = window.parent as { MP?: { iframe?: () => Element | undefined } };
    return window.parent === window ? 0 : (MP?.iframe?.()?.getBoundingClientRect().top ?? 0);
  } catch {
    return 0;
  }
}

interface CodeEditor {
  domAtPos(offset: number): { node: Node; offset: number };
  posAtDOM(node: Node): number;
}

function setRange(
  range: Range,
  view: EditorView,
  first: TextRun,
  last: TextRun,
  [startIndex, endIndex]: [number, number],
) {
  // A match at 12 in a run that starts at index 10 and position 31 gives 2, hence position 33.
  const from = startIndex - first.startIndex;
  const to = endIndex - last.startIndex;
  if (last.parent.type.name !== 'codeblock') {
    // Decorations may have cut the text into several nodes.
    const start = view.domAtPos(first.pos + from, 1);
    // The start leans to the text after it and the end to the text before it, so the range doesn't
    // spill into neighbours.
    const end = view.domAtPos(last.pos + to, -1);
    range.setStart(start.node, start.offset);
    range.setEnd(end.node, end.offset);
    return;
  }
  // Only the lines of code that show are in the page.
  const block = view.state.doc.resolve(last.pos).before();
  const cm = nodeViewInstances.getInstances<any>(block)?.instance.cm as CodeEditor;
  const at = (offset: number): [Node, number] => {
    const { node } = cm.domAtPos(offset);
    // The editor counts from the start of the code, the range from the start of the node: offset
    // 46 in a node that begins at 40 becomes 6.
    return [node, offset - cm.posAtDOM(node)];
  };
  range.setStart(...at(from));
  range.setEnd(...at(to));
}

/** Where a match shows; nothing when it doesn't. */
export function matchRects(
  view: EditorView,
  runs: readonly TextRun[],
  [start, end]: [number, number],
): MatchRect[] {
  const firstIndex = runAt(runs, start);
  // The end is exclusive, so end - 1 finds the run of the last character. For an empty match that
  // can be the run before the first, hence the maximum.
  const lastIndex = Math.max(runAt(runs, end - 1), firstIndex);
  const first = runs[firstIndex];
  const last = runs[lastIndex];
  const range = document.createRange();
  // A match past the last run, or code that isn't rendered, throws in here and yields no boxes.
  try {
    setRange(range, view, first, last, [start, end]);
  } catch (error) {
    log.error('getBoundingBoxes: 获取边界框失败', error);
    return [];
  }
  const { zoomValue } = editorStore.getState().noteInformation;
  const scroll = pageScrollTop();
  const frame = browserChecks.isMac ? frameOffset() : 0;
  return (clientRects(range) ?? []).map(({ top, bottom, left, right, width, height }) => {
    const rect: MatchRect = { top: top + scroll + frame, bottom, left, right, width, height };
    if (browserChecks.isMac) rect.bottom = bottom + scroll + frame;
    // Zoomed boxes go out without the text fields, so callers can't count on string, from or to.
    if (zoomValue !== 1) {
      for (const side of sides) rect[side] *= zoomValue;
      return rect;
    }
    const string = runs
      .slice(firstIndex, lastIndex + 1)
      .map(({ text }) => text)
      .join(' ');
    const from = first.startIndex;
    const to = last.endIndex;
    return { ...rect, string, length: to - from, from, to };
  });
}
