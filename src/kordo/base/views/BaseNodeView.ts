import type { Node } from 'prosemirror-model';
import type { Decoration, EditorView, NodeView, ViewMutationRecord } from 'prosemirror-view';
import type { ComponentType } from 'react';
import { renderTimer } from '../log/performanceMarks';
import { createNodeView, destroyNodeView, updateNodeView } from '../store/actions';
import { dispatchToStore } from '../store/editorStore';

export interface NodeViewOptions {
  /** The view stands inside a line of text. */
  inline?: boolean;
  /** Adapts the outer element to the node at every update. */
  containerUpdateHooks?: (dom: HTMLElement, node: Node) => void;
  [name: string]: unknown;
}

/** What a block's component gets as its properties, `componentProps` beside them. */
export interface NodeViewProps {
  dom: HTMLElement;
  /** The component puts it where the block's text belongs. */
  contentDOM: HTMLElement | null;
  selected: boolean;
  node: Node;
  view: EditorView;
  getPos: () => number | undefined;
  options: NodeViewOptions;
  decorations: readonly Decoration[];
}

/** What a block view registers so that its component is drawn into its element. */
export interface NodeViewRecord extends NodeViewProps {
  id: string;
  component: ComponentType<NodeViewProps>;
  componentProps: object;
}

export interface BaseNodeViewConfig {
  node: Node;
  view: EditorView;
  getPos: () => number | undefined;
  component: ComponentType<NodeViewProps>;
  componentProps?: object;
  decorations?: readonly Decoration[];
  options?: NodeViewOptions;
  domAttrs?: Record<string, string>;
  stopEvent?: (event: Event) => boolean;
  ignoreMutation?: (mutation: ViewMutationRecord) => boolean;
  /** Whether the field is one of this block's, though it stands elsewhere in the page. */
  ownsField?: (field: Element, node: Node) => boolean;
}

let count = 0;

/** A view that went over to another file would give that one the name that is being written here. */
const showsSameBlock = ({ attrs: before }: Node, { attrs: now }: Node): boolean =>
  before.reference === now.reference || before.hash === now.hash;

/** Enter and Space press a button that Tab has led to. The note would take them for the selected block. */
const isButtonKey = ({ type, target }: Event): boolean =>
  type.startsWith('key') && target instanceof HTMLButtonElement;

function withAttributes(tag: string, attributes: Record<string, string>): HTMLElement {
  const element = document.createElement(tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
  return element;
}

/** A block whose interface is a component, drawn into `dom` by the page's portal layer. */
class ComponentNodeView implements NodeView {
  readonly id = `node-view-${++count}`;
  readonly dom: HTMLElement;
  readonly contentDOM: HTMLElement | null;
  readonly view: EditorView;
  readonly getPos: () => number | undefined;
  readonly options: NodeViewOptions;
  readonly component: ComponentType<NodeViewProps>;
  readonly stopEvent: (event: Event) => boolean;
  readonly ownsField: (field: Element) => boolean;
  readonly ignoreMutation: (mutation: ViewMutationRecord) => boolean;
  componentProps: object;
  node: Node;
  decorations: readonly Decoration[];
  selected = false;
  destroyed = false;

  constructor(config: BaseNodeViewConfig) {
    const { node, options = {}, domAttrs = {} } = config;
    this.node = node;
    this.options = options;
    this.view = config.view;
    this.getPos = config.getPos;
    this.component = config.component;
    this.componentProps = config.componentProps ?? {};
    this.decorations = config.decorations ?? [];
    const tag = options.inline ? 'span' : 'div';
    const blockClass = `kordo-block ${domAttrs.class ?? ''}`.trim();
    this.dom = withAttributes(tag, options.inline ? domAttrs : { ...domAttrs, class: blockClass });
    this.contentDOM = node.isLeaf ? null : document.createElement(tag);
    this.stopEvent = event => isButtonKey(event) || !!config.stopEvent?.(event);
    this.ownsField = field => !!config.ownsField?.(field, this.node);
    this.ignoreMutation = config.ignoreMutation ?? (mutation => this.isOwnDrawing(mutation));
    this.createNodeView();
  }

  createNodeView(): void {
    dispatchToStore(createNodeView(this.record()));
  }

  updateNodeView(): void {
    dispatchToStore(updateNodeView(this.record()));
  }

  update(node: Node, decorations: readonly Decoration[]): boolean {
    if (this.destroyed || node.type !== this.node.type || !showsSameBlock(this.node, node)) return false;
    this.options.containerUpdateHooks?.(this.dom, node);
    this.node = node;
    this.decorations = decorations;
    this.updateNodeView();
    return true;
  }

  selectNode(): void {
    this.selected = true;
    this.updateNodeView();
  }

  deselectNode(): void {
    this.selected = false;
    this.updateNodeView();
  }

  destroy(): void {
    this.destroyed = true;
    dispatchToStore(destroyNodeView(this.id));
  }

  private record(): NodeViewRecord {
    const { id, dom, contentDOM, selected, node, view, getPos, options, decorations } = this;
    const { component, componentProps } = this;
    return {
      id,
      dom,
      contentDOM,
      selected,
      node,
      view,
      getPos,
      options,
      decorations,
      component,
      componentProps,
    };
  }

  /** What the component draws around the text is no change of the note. */
  private isOwnDrawing({ type, target }: ViewMutationRecord): boolean {
    if (type === 'selection') return false;
    return !this.contentDOM?.contains(target) || (type === 'attributes' && target === this.contentDOM);
  }
}

export const BaseNodeView = renderTimer(({ node }: BaseNodeViewConfig) => node.type.name)(ComponentNodeView);
export type BaseNodeView = ComponentNodeView;
