import { svgElement } from '../../base/ui/svgElement';
import type { LayoutNode } from '../layout/LayoutNode';
import { DRAG_PLACEHOLDER_ID } from '../layoutConstants';

/** What is drawn of one node. */
export class NodeView {
  readonly group = svgElement('g');
  /** Catches the pointer over the node and a margin around it. */
  readonly dragSection = svgElement('rect', { class: 'drag-section', fill: 'transparent' });
  readonly container = svgElement('foreignObject', { class: 'node__content-container' });
  readonly text = document.createElement('div');
  /** What is drawn on the node besides: each kind has its place here while it is shown. */
  readonly parts = new Map<string, SVGElement>();
  /** The text as it was last written. */
  written?: string;
  /** The looks of the text's box as they were last set. */
  style?: string;
  /** Where the group stands in the drawing. */
  place?: { x: number; y: number };
  /** All that its parts were drawn from: as long as that is the same, they are too. */
  drawnFrom: readonly unknown[] = [];

  constructor(public node: LayoutNode) {
    const isPlaceholder = this.id === DRAG_PLACEHOLDER_ID;
    this.group.setAttribute('class', isPlaceholder ? 'node placeholder-node' : `node node--${this.id}`);
    this.text.className = 'node__content-text';
    this.container.append(this.text);
    this.group.append(this.dragSection, this.container);
  }

  get id(): string {
    return this.node.data.id;
  }

  /** The part of that kind: made when it is first wanted, or gone when `make` is none. */
  part<Element extends SVGElement>(kind: string, make: (() => Element) | undefined): Element | undefined {
    const known = this.parts.get(kind) as Element | undefined;
    if (make && known) return known;
    known?.remove();
    this.parts.delete(kind);
    if (!make) return;
    const made = make();
    this.parts.set(kind, made);
    this.group.append(made);
    return made;
  }
}
