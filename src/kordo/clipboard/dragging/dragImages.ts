/*
 * Builds the element that a drag shows at the pointer, works out where the pointer holds it, and
 * keeps it in the page for the browser to draw. A `getDragImage` prop goes first, then rows of the
 * dragged text, then a placeholder of three bars. An offset that the image doesn't give comes from
 * the element's measured size, which is zero until `placeDragImage` has put it into the page.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import type { DragImage } from '../../base/editor/viewHooks';
import { isElementNode } from '../../base/page/domNodes';
import classes from './dragGhost.module.css';

const mostRows = 6;

function row(content: string, className = ''): HTMLElement {
  const element = document.createElement('div');
  element.className = className;
  // Without the break an empty row would have no height, and the blank line would vanish from the
  // image.
  if (content) element.textContent = content;
  else element.append(document.createElement('br'));
  return element;
}

/** The dragged lines, or at least the first of them. */
function textGhost(view: EditorView, event: DragEvent, blocks: readonly Node[]): DragImage | null {
  // Blank blocks are skipped only at the start. Two blank ones and then seven with words give six
  // rows and the "…".
  const first = blocks.findIndex(block => block.textContent.trim() !== '');
  if (first < 0) return null;
  const shown = blocks.slice(first);
  const element = document.createElement('div');
  element.className = classes.ghost__TextBlocks;
  element.append(...shown.slice(0, mostRows).map(block => row(block.textContent)));
  if (shown.length > mostRows) element.append(row('…', classes['ghost__TextBlocks--overflow']));

  const { node } = view.domAtPos(view.state.selection.head);
  const block = isElementNode(node) ? node : node.parentElement;
  const left = block?.getBoundingClientRect().left;
  // With the pointer at 300 and the block's left edge at 220, x is 80. No y is given, so
  // `dragImageOffset` takes half the height.
  return { element, x: left === undefined ? undefined : event.clientX - left };
}

/** What the pointer carries. */
export function buildDragImage(view: EditorView, event: DragEvent): DragImage {
  const { selection } = view.state;
  const given = view.someProp('getDragImage', make => make(view, event, selection));
  if (given) return given;
  const blocks = selection.content().content.content;
  // `every` is true of an empty list, so the length is asked first.
  const isText = blocks.length > 0 && blocks.every(node => node.isTextblock);
  const ghost = isText ? textGhost(view, event, blocks) : null;
  if (ghost) return ghost;
  const element = document.createElement('div');
  element.className = classes.ghost__MixedSelection;
  for (const line of [classes.line, classes.line, `${classes.line} ${classes.shortLine}`]) {
    element.appendChild(document.createElement('div')).className = line;
  }
  return { element };
}

/** Where the pointer holds the image: its middle, unless the image says otherwise. */
export function dragImageOffset(axis: 'x' | 'y', image: DragImage): number {
  const own = image[axis];
  if (typeof own === 'number' && Number.isFinite(own)) return Math.round(own);
  const { offsetWidth, offsetHeight } = image.element;
  return Math.round((axis === 'x' ? offsetWidth : offsetHeight) / 2) || 0;
}

const holderId = 'drag-image-holder';

/** The browser only takes a picture of what stands in the page. */
export function placeDragImage(element: HTMLElement): void {
  // An element that already stands in the page must not be moved out of its place.
  if (element.isConnected) return;
  let holder = document.getElementById(holderId);
  if (!holder) {
    holder = document.createElement('div');
    holder.id = holderId;
    holder.className = holderId;
    const away = browserChecks.isSafari ? 'calc(100% - 1px)' : '-9999px';
    Object.assign(holder.style, { position: 'absolute', top: away, left: away });
    document.body.append(holder);
  }
  // This also throws out the image of an earlier drag.
  holder.replaceChildren(element);
}

export function clearDragImage(): void {
  document.getElementById(holderId)?.replaceChildren();
}
