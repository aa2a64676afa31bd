/*
 * Shows a paragraph as an outer block around a content element, into which ProseMirror draws the
 * text. Changes are taken over in place while the node type and tag name stay the same. A
 * paragraph that has a marker kind also gets a dressing, which is renewed when `summary` changes
 * and ends with the view.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import { isParted } from '../../base/editor/frameworkInternals';
import { markerKind } from '../../base/schema/markerGroupFinder';
import { paragraphDomAttrs } from '../../base/schema/specs/paragraph';
import { handledBlocks, isInBlockHandle, stopsHandleEvent } from '../../base/views/handledBlocks';
import { type MarkerDressing, markerParagraphs } from '../../base/views/markerParagraphs';
import { mayLayOutLater } from '../layout/layoutPlugin';
import { setAttributes } from '../setAttributes';

/** Plain elements: most of a note is paragraphs. What few of them need is made for those few. */
export class ParagraphView implements NodeView {
  readonly dom = document.createElement('div');
  readonly contentDOM: HTMLElement;
  private dressing?: MarkerDressing;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly getPos: () => number | undefined,
  ) {
    this.dom.className = 'kordo-block p';
    this.contentDOM = document.createElement(node.attrs.tagName);
    this.contentDOM.className = 'p-content';
    const attributes = paragraphDomAttrs(node);
    for (const name in attributes) this.contentDOM.setAttribute(name, attributes[name]);
    this.dom.append(this.contentDOM);
    handledBlocks.set(this.dom, this);
    mayLayOutLater(view, this.dom);
    if (node.attrs.summary) this.dress();
  }

  isDraggable = (): boolean => !markerKind(this.node);

  update(node: Node): boolean {
    // An element can't change its tag, so false makes ProseMirror look for or build another view.
    if (node.type !== this.node.type || node.attrs.tagName !== this.node.attrs.tagName) return false;
    const { attrs } = this.node;
    // Must come before `dress`, which reads the new node through `isDraggable`.
    this.node = node;
    // Typing makes a new node with the same `attrs` object, so comparing identity spares the DOM
    // attributes a rewrite at each letter.
    if (node.attrs !== attrs) {
      setAttributes(this.contentDOM, paragraphDomAttrs(node));
      if (node.attrs.summary !== attrs.summary) this.dress();
    }
    this.dressing?.update();
    return true;
  }

  selectNode(): void {
    this.dom.classList.add('selected');
  }

  deselectNode(): void {
    this.dom.classList.remove('selected');
  }

  stopEvent = stopsHandleEvent;

  ignoreMutation(mutation: ViewMutationRecord): boolean {
    if (mutation.type === 'selection') return isInBlockHandle(mutation.target as EventTarget);
    if (isParted(this.contentDOM)) return false;
    // Changes outside the content element, such as the block's classes, are not edits and must not
    // be read back into the document. Inside it only those that the dressing claims are ignored.
    return !this.contentDOM.contains(mutation.target) || !!this.dressing?.ignoresMutation(mutation);
  }

  destroy(): void {
    this.dressing?.destroy();
  }

  private dress(): void {
    // The old dressing goes first, so there are never two on one paragraph; without a marker kind
    // none takes its place.
    this.dressing?.destroy();
    this.dressing = this.isDraggable() ? undefined : markerParagraphs.dress?.(this);
  }
}
