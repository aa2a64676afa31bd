import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import type { CSSProperties } from 'react';
import { BlockPresence } from '../widgets/chrome/BlockPresence';
import { handledBlocks, isInBlockHandle, stopsHandleEvent } from './handledBlocks';
import { fixedElement, makeElement } from './makeElement';

/** A box as the element `vq-NAME`, with its handle, the outline of its comments, and who else has selected it. */
export class BoxView implements NodeView {
  readonly dom: HTMLElement;
  readonly contentDOM = makeElement('div');
  /** What stands beside the text. */
  protected readonly components = fixedElement('div', '');
  protected readonly presenceHolder = makeElement('div');
  /** How the outline of a commented box fits it. */
  protected outline?: CSSProperties;
  protected selected = false;
  private readonly presence = new BlockPresence(this.presenceHolder);

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
    private decorations: readonly Decoration[],
  ) {
    this.dom = makeElement(`vq-${node.type.name}`, 'kordo-block');
    this.dom.spellcheck = false;
    this.components.append(this.presenceHolder);
    this.dom.append(this.components, this.contentDOM);
    handledBlocks.set(this.dom, this);
  }

  /** Not for the constructor, during which a subclass has no fields yet. */
  draw(): this {
    const { node, decorations, selected, outline } = this;
    this.presence.update({ node, decorations, selected, style: outline });
    return this;
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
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
    return type === 'selection' ? isInBlockHandle(target as EventTarget) : !this.contentDOM.contains(target);
  }

  destroy(): void {
    this.presence.destroy();
  }
}
