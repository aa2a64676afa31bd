import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../common/dom/browserChecks';
import type { LineBox } from '../../common/dom/lineBoxes';
import { getLogger } from '../../common/log/loggers';
import { isCodeblock } from '../base/blocks/codeBlocks';
import { clientRects, missingZoom } from '../base/geometry/domGeometry';
import { editorStore } from '../base/store/editorStore';
import { nodeViewInstances } from '../base/views/nodeViewInstances';
import type { TextRun } from './noteText';

const log = getLogger('search');

/** A line box of a match, in page coordinates, with the text that it was found in. */
export interface MatchRect extends LineBox {
  string?: string;
  length?: number;
  from?: number;
  to?: number;
}

export const pageScrollTop = (): number =>
  document.body.scrollTop || document.documentElement.scrollTop || window.pageYOffset;

/** How far down a framed page stands in the page around it. */
function frameOffset(): number {
  try {
    const { MP } = window.parent as { MP?: { iframe?: () => Element | undefined } };
    return window.parent === window ? 0 : (MP?.iframe?.()?.getBoundingClientRect().top ?? 0);
  } catch {
    return 0;
  }
}

interface Point {
  node: Node;
  offset: number;
}

/** What draws a block's code: plain text at first, then an editor that has only the lines near the window. */
interface CodeSurface {
  domAtPos(offset: number): Point;
}

interface CodeEditor extends CodeSurface {
  visibleRanges: readonly { from: number; to: number }[];
  contentDOM: HTMLElement;
  documentTop: number;
  defaultCharacterWidth: number;
  defaultLineHeight: number;
  lineBlockAt(offset: number): { from: number; top: number };
}

function boxesBetween(start: Point, end: Point): LineBox[] {
  const range = document.createRange();
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  return clientRects(range) ?? [];
}

function boxesInCode(code: CodeSurface | CodeEditor, from: number, to: number): LineBox[] {
  if (!('visibleRanges' in code) || code.visibleRanges.some(range => range.from <= from && to <= range.to))
    return boxesBetween(code.domAtPos(from), code.domAtPos(to));
  const { contentDOM, documentTop, defaultCharacterWidth: letter, defaultLineHeight } = code;
  const line = code.lineBlockAt(from);
  const left = contentDOM.getBoundingClientRect().left + (from - line.from) * letter;
  return [new DOMRect(left, documentTop + line.top, (to - from) * letter, defaultLineHeight)];
}

/** As the browser tells them: in a zoomed note they may be too small. */
export function boxesOf(view: EditorView, from: number, to: number): LineBox[] {
  const { doc } = view.state;
  const $to = doc.resolve(to);
  if (!$to.parent.inlineContent) return [(view.nodeDOM(from) as Element).getBoundingClientRect()];
  // Decorations may have cut the text into several nodes.
  if (!isCodeblock($to.parent)) return boxesBetween(view.domAtPos(from, 1), view.domAtPos(to, -1));
  const code = nodeViewInstances.getInstances<{ cm: CodeSurface }>($to.before())?.instance.cm;
  return code ? boxesInCode(code, Math.max(from - $to.start(), 0), $to.parentOffset) : [];
}

/** Where a match shows, given the runs that it touches; nothing when it doesn't show. */
export function matchRects(
  view: EditorView,
  runs: readonly TextRun[],
  from: number,
  to: number,
): MatchRect[] {
  let boxes: LineBox[];
  try {
    boxes = boxesOf(view, from, to);
  } catch (error) {
    log.error('getBoundingBoxes: 获取边界框失败', error);
    return [];
  }
  const { zoomValue } = editorStore.getState().noteInformation;
  const factor = missingZoom(view, zoomValue);
  const offset = pageScrollTop() + (browserChecks.isMac ? frameOffset() : 0);
  const [start, end] = [runs[0]?.startIndex ?? 0, runs.at(-1)?.endIndex ?? 0];
  const found = { string: runs.map(({ text }) => text).join(' '), length: end - start, from: start, to: end };
  return boxes.map(({ top, bottom, left, right, width, height }) => ({
    top: top * factor + offset,
    bottom: bottom * factor + (browserChecks.isMac ? offset : 0),
    left: left * factor,
    right: right * factor,
    width: width * factor,
    height: height * factor,
    ...(zoomValue === 1 && found),
  }));
}
