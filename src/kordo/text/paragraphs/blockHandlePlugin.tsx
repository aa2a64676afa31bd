import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { markerGroupAround, markerKind } from '../../base/schema/markerGroupFinder';
import { blockHandleClass, type HandledBlock, handledBlocks } from '../../base/views/handledBlocks';
import { LazyRoot } from '../../base/views/LazyRoot';
import { lateComponent } from '../../base/views/lateComponent';
import './handles.css';

const BlockHandles = lateComponent(
  async () =>
    (await import(/* webpackChunkName: 'components' */ '../../base/widgets/chrome/BlockHandles'))
      .BlockHandles,
);

const defaultFontSize = 14;

/** The first character of a block's text, past what only decorates it; else the block's content itself. */
function firstLineRect(content: Element): { rect: DOMRect; parent: Element } {
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, {
    acceptNode: node =>
      node instanceof Element && node.matches('.ProseMirror-widget:not(.insertplaceholder)')
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_ACCEPT,
  });
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node.nodeName === 'VQ-TODO') break;
    if (!(node instanceof Text) || !node.length) continue;
    const range = document.createRange();
    range.setStart(node, 0);
    range.setEnd(node, 1);
    return { rect: range.getBoundingClientRect(), parent: node.parentElement ?? content };
  }
  return { rect: content.getBoundingClientRect(), parent: content };
}

/** How far below the block's top its handle stands, so that it is level with the first line. */
function handleTop(block: HandledBlock, height: number): number {
  const content = block.contentDOM ?? block.dom;
  const { rect, parent } = firstLineRect(content);
  const fontSize = Number.parseFloat(getComputedStyle(parent).fontSize) || defaultFontSize;
  // Measured as it is seen, placed as it is laid out: a zoomed note differs.
  const seen = block.dom.getBoundingClientRect();
  const zoom = seen.height / block.dom.offsetHeight || 1;
  // A block of several lines without text is as high as all of them.
  const lineHeight = Math.min(rect.height / zoom, fontSize * 2);
  let centre = (rect.top - seen.top) / zoom + lineHeight / 2;
  if (platform.getIsMac() && Math.abs(fontSize - defaultFontSize) <= 0.5) centre -= 1;
  // The room above a heading is a border, within which the handle is placed.
  return centre - block.dom.clientTop - height / 2;
}

/**
 * The one handle of an editing view. It stands in the top-level block that the pointer is over, or in the empty
 * line with the caret, so that a long note has no more of them than a short one.
 */
class BlockHandle {
  private readonly container = document.createElement('div');
  private readonly root = new LazyRoot(this.container);
  private hovered?: HandledBlock;
  private pointer = '';
  /** Where the pointer was left for the keys. */
  private restingPointer?: string;
  private shown?: HandledBlock;
  private isOverEmpty = false;

  constructor(private readonly view: EditorView) {
    this.container.className = blockHandleClass;
    this.container.contentEditable = 'false';
    view.dom.addEventListener('mouseover', this.onMouseOver);
    view.dom.addEventListener('mousemove', this.onMouseOver);
    view.dom.addEventListener('keydown', this.onKeyDown);
    view.dom.addEventListener('mouseleave', this.onMouseLeave);
    this.update();
  }

  update(): void {
    const { hovered, view } = this;
    const block = hovered?.dom.isConnected ? hovered : this.emptyLineAtCaret();
    if (block && view.editable && platform.getIsDesktop()) this.show(block);
    else this.hide();
  }

  destroy(): void {
    this.view.dom.removeEventListener('mouseover', this.onMouseOver);
    this.view.dom.removeEventListener('mousemove', this.onMouseOver);
    this.view.dom.removeEventListener('keydown', this.onKeyDown);
    this.view.dom.removeEventListener('mouseleave', this.onMouseLeave);
    this.hide();
    this.root.destroy();
  }

  private readonly onKeyDown = () => {
    this.restingPointer = this.pointer;
  };

  private readonly onMouseOver = ({ target, buttons, clientX, clientY }: MouseEvent) => {
    this.pointer = `${clientX} ${clientY}`;
    // Keys scroll blocks under it: to follow them would cost each key a layout of the whole note.
    if (this.pointer === this.restingPointer && this.hovered?.dom.isConnected) return;
    this.restingPointer = undefined;
    // While something is dragged or selected, the handle stays where it is.
    if (buttons) return;
    let element = target as Element | null;
    while (element && element.parentElement !== this.view.dom) element = element.parentElement;
    // Between the blocks and beside them the pointer may be on its way to the handle.
    if (!element) return;
    const block = this.holderOfHandle(handledBlocks.get(element));
    if (block === this.hovered) return;
    this.hovered = block;
    this.update();
  };

  private readonly onMouseLeave = () => {
    this.hovered = undefined;
    this.update();
  };

  /** A marked passage offers its handle at its first line. */
  private holderOfHandle(block: HandledBlock | undefined): HandledBlock | undefined {
    const pos = markerKind(block?.node) ? block?.getPos() : undefined;
    const group = pos === undefined ? null : markerGroupAround(this.view.state.doc.resolve(pos));
    const first = group && this.view.nodeDOM(group.from);
    return first instanceof Element ? handledBlocks.get(first) : block;
  }

  private emptyLineAtCaret(): HandledBlock | undefined {
    const { $from, empty } = this.view.state.selection;
    if (!empty || $from.depth !== 1 || $from.parent.type.name !== 'p' || $from.parent.content.size) return;
    const element = this.view.nodeDOM($from.before());
    return element instanceof Element ? handledBlocks.get(element) : undefined;
  }

  private show(block: HandledBlock): void {
    const isEmpty = !block.node.content.size;
    // Only between empty and not does the handle look different.
    if (block === this.shown && block.dom === this.container.parentElement && isEmpty === this.isOverEmpty)
      return;
    this.shown = block;
    this.isOverEmpty = isEmpty;
    // Drawn at once, it would take the caret along where a composed word has just been taken back.
    requestAnimationFrame(() => this.draw());
  }

  private draw(): void {
    const { shown, container, view } = this;
    if (!shown) return;
    const { dom, node, getPos } = shown;
    const draggable = shown.isDraggable?.() ?? true;
    this.root.render(<BlockHandles view={view} getPos={getPos} node={node} draggable={draggable} />);
    if (dom !== container.parentElement) dom.prepend(container);
    this.place();
  }

  private place(): void {
    const { shown, container } = this;
    if (!shown || !container.isConnected) return;
    const { offsetHeight } = container;
    if (offsetHeight) container.style.top = `${handleTop(shown, offsetHeight)}px`;
    else requestAnimationFrame(() => this.place());
  }

  private hide(): void {
    this.shown = undefined;
    this.container.remove();
  }
}

export const blockHandlePlugin = () => new Plugin({ view: view => new BlockHandle(view) });
