/*
 * Draws a list node as an `ol` or `ul` element that holds its children directly, and reports
 * itself to the view's numbering when it is made and when its attributes change. The numbers
 * aren't set here: the numbering collects the reports and later finds this view again through
 * `listViews`.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView, NodeView } from 'prosemirror-view';
import type { ListKind } from '../../base/lists/lists';
import { listDomAttrs } from '../../base/schema/specs/lists';
import { mayLayOutLater } from '../layout/layoutPlugin';
import { setAttributes } from '../setAttributes';
import { listViews, numberingOf } from './listNumbering';

export class ListView implements NodeView {
  readonly dom: HTMLElement;
  readonly contentDOM: HTMLElement;

  constructor(
    public node: Node,
    readonly view: EditorView,
    readonly kind: ListKind,
  ) {
    this.dom = document.createElement(kind === 'ol' ? 'ol' : 'ul');
    this.contentDOM = this.dom;
    this.dom.className = 'kordo-block';
    this.draw();
    listViews.set(this.dom, this);
    mayLayOutLater(view, this.dom);
    numberingOf(view).listChanged(this);
  }

  update(node: Node): boolean {
    if (node.type !== this.node.type) return false;
    // The old attributes are read before the node is replaced. They are compared by identity: an
    // edit to the content alone keeps the same object, so typing in an item neither redraws the
    // list nor renumbers it.
    const { attrs } = this.node;
    this.node = node;
    if (node.attrs !== attrs) {
      this.draw();
      numberingOf(this.view).listChanged(this);
    }
    return true;
  }

  selectNode(): void {
    this.dom.classList.add('selected');
  }

  deselectNode(): void {
    this.dom.classList.remove('selected');
  }

  stopEvent = () => false;
  ignoreMutation = () => false;

  private draw(): void {
    const { todo, comment } = this.node.attrs;
    setAttributes(this.dom, listDomAttrs(this.node));
    this.dom.classList.toggle('vq-todolist', !!todo);
    this.dom.classList.toggle('hasComment', Array.isArray(comment));
    // An entry without `info` counts as open: `[{ info: { resolved: true } }, {}]` gives true, an
    // empty array gives false.
    const isOpen = Array.isArray(comment) && comment.some(({ info }) => !info?.resolved);
    this.dom.classList.toggle('hasOpenComment', isOpen);
  }
}
