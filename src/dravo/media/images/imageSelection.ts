import { getContainer } from '../../base/dom/tools';
import type { Editor } from '../../base/editor/Editor';
import { selectNode } from '../../base/range/rangePoints';
import { ImageResizer } from './ImageResizer';
import { watchLayout } from './watchLayout';

let selected: HTMLImageElement | null = null;
let scrollContainer: Element | null = null;
let scrollTimer: ReturnType<typeof setTimeout> | undefined;
let resizer: ImageResizer | null = null;
let stopWatching = () => {};
let owner: Editor | null = null;

/** The editor's event for another selected picture, or none. */
export const IMAGE_SELECTION = 'imageselection';

function dropTools(): void {
  resizer?.remove();
  resizer = null;
  setSelected(null);
}

/** A new editor brings its own handle, if its pictures can be resized at all. */
export function preloadTools(editor: Editor): void {
  dropTools();
  owner = editor;
  editor.life.onEnd(() => owner === editor && dropTools());
  if (!editor.config.images.resize) return;
  resizer = new ImageResizer(editor, () => setSelected(null, editor));
  getContainer().append(resizer.element);
}

export const getSelectedImage = (): HTMLImageElement | null => (selected?.isConnected ? selected : null);

const holdsJust = (image: Node, range: Range | null): boolean =>
  range?.collapsed === false &&
  range.startContainer === range.endContainer &&
  image.parentNode === range.startContainer &&
  range.intersectsNode(image);

function findScrollContainer(image: Element): Element | null {
  for (let at: Element | null = image.parentElement; at && at !== document.body; at = at.parentElement)
    if (getComputedStyle(at).overflowX !== 'visible') return at;
  return null;
}

export function setSelected(image: HTMLImageElement | null, editor = owner): void {
  if (resizer?.resizing || image === selected) return;
  selected?.classList.remove('vq-media-selected');
  if (selected?.getAttribute('class') === '') selected.removeAttribute('class');
  stopWatching();
  selected = image;
  scrollContainer = image && findScrollContainer(image);
  if (!image) {
    resizer?.detach();
    editor?.dispatchEvent(IMAGE_SELECTION);
    return;
  }
  image.classList.add('vq-media-selected');
  selectNode(image);
  resizer?.attach(image);
  stopWatching = watchLayout(image, layoutResizer);
  editor?.dispatchEvent(IMAGE_SELECTION);
}

/** Nobody may change the picture any more, a gesture that is under way included. */
export function releaseImage(editor: Editor): void {
  resizer?.cancel();
  setSelected(null, editor);
}

/** Whether the node is the selected picture, or the range holds just that. */
export function isSelected(what: Node | Range | null | undefined): boolean {
  if (!selected || !what) return false;
  return what instanceof Node ? what === selected : holdsJust(selected, what);
}

export function layoutResizer(): void {
  if (!resizer || !selected || resizer.resizing || !resizer.attached) return;
  if (!selected.isConnected || !resizer.layout()) setSelected(null);
}

/** While a table that holds the picture is scrolled, its handle would lag behind. */
export function hideToolsOnScrollIfNeeded(element: EventTarget | null): void {
  if (!scrollContainer || element !== scrollContainer) return;
  document.documentElement.classList.add('scrolling-x');
  clearTimeout(scrollTimer);
  scrollTimer = setTimeout(() => {
    layoutResizer();
    document.documentElement.classList.remove('scrolling-x');
  }, 200);
}
