/*
 * Shows a blockquote node as an element with two parts: components for the chrome, whose changes
 * ProseMirror is told to ignore, and contentDOM, where it draws the quoted text. Construction,
 * updates and selection changes all end in draw, which passes the current node, decorations and
 * selected flag to the presence. The view also registers itself in handledBlocks and offers its
 * element for later layout.
 */
import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import { handledBlocks, isInBlockHandle, stopsHandleEvent } from '../../../base/views/handledBlocks';
import { BlockPresence } from '../../../base/widgets/chrome/BlockPresence';
import { mayLayOutLater } from '../plugins/layoutPlugin';

/** The outline of a commented quote lies over its bar. */
const outline = {
  borderLeftWidth: '3px',
  left: '-3px',
  borderTopLeftRadius: 0,
  borderBottomLeftRadius: 0,
};

export class BlockquoteView implements NodeView {
  readonly dom = document.createElement('vq-blockquote');
  readonly contentDOM = document.createElement('div');
  private readonly components = document.createElement('div');
  /**
   * Fields are set in order, so components has to stand above this one.
   */
  private readonly presence = new BlockPresence(this.components);
  private selected = false;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    private decorations: readonly Decoration[],
  ) {
    this.dom.className = 'kordo-block';
    this.dom.spellcheck = false;
    this.components.className = 'quoteComponentWarp';
    this.components.contentEditable = 'false';
    this.contentDOM.className = 'quoteContent';
    this.dom.append(this.components, this.contentDOM);
    handledBlocks.set(this.dom, this);
    mayLayOutLater(view, this.dom);
    this.draw();
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    // False makes ProseMirror build a new view for the other node type.
    if (node.type !== this.node.type) return false;
    this.node = node;
    this.decorations = decorations;
    this.draw();
    return true;
  }

  selectNode(): void {
    this.selected = true;
    if (this.view.editable) this.dom.classList.add('selected');
    this.draw();
  }

  deselectNode(): void {
    this.selected = false;
    this.dom.classList.remove('selected');
    this.draw();
  }

  stopEvent(event: Event): boolean {
    return this.components.contains(event.target as globalThis.Node) || stopsHandleEvent(event);
  }

  ignoreMutation({ type, target }: ViewMutationRecord): boolean {
    // Changes to the text have to reach ProseMirror, or typing would be lost; changes in the
    // chrome would only make it read the block again.
    return type === 'selection' ? isInBlockHandle(target as EventTarget) : !this.contentDOM.contains(target);
  }

  destroy(): void {
    this.presence.destroy();
  }

  private draw(): void {
    const { node, decorations, selected } = this;
    this.presence.update({ node, decorations, selected, style: outline });
  }
}
