import type { ContentMatch, Node, NodeType, Schema } from 'prosemirror-model';
import { type ID, type Item, isDeleted, Snapshot, typeListToArraySnapshot, XmlElement, XmlText } from 'yjs';
import { withPrivateAttrs } from '../../base/schema/privateAttrs';
import type { Attrs } from '../../base/schema/specTypes';
import type { SharedType } from '../moves/letters';
import { cleanNodeAttrs } from './cleanShared';
import { describeElement } from './elementDescription';
import { formatsAttribute, marksFromShared, threadStatesOf } from './sharedMarks';
import { isSharedChild, type Mapping, type SharedParent } from './sharedTypes';
import { squareTable } from './squareTable';

/** Says who made a change that a version shows. */
export type DescribeChange = (type: 'added' | 'removed', id: ID) => object;

/** What the document was at some time, beside what it was before. */
export interface Versions {
  snapshot: Snapshot;
  prevSnapshot: Snapshot;
  describeChange?: DescribeChange;
}

export interface RenderOptions {
  schema: Schema;
  mapping: Mapping;
  versions?: Versions;
  /** Nodes of elements that have changed, for what is private to this client. */
  previous?: Map<SharedType, Node | readonly Node[]>;
  /** Elements outside the schema show as blocks that stand for them. */
  useFallback: boolean;
}

function isVisible(item: Item | null, snapshot?: Snapshot): boolean {
  if (!item) return true;
  if (!snapshot) return !item.deleted;
  return (snapshot.sv.get(item.id.client) ?? 0) > item.id.clock && !isDeleted(snapshot.ds, item.id);
}

/** The children as they are now, or in a version with those that it has lost since the one before. */
function childrenOf(parent: SharedParent, versions?: Versions): unknown[] {
  if (!versions) return parent.toArray();
  const { snapshot, prevSnapshot } = versions;
  const children = typeListToArraySnapshot(parent, new Snapshot(prevSnapshot.ds, snapshot.sv));
  // Without a version before, this brings all that was ever there.
  return children.filter(
    ({ _item }: SharedType) => isVisible(_item, snapshot) || isVisible(_item, prevSnapshot),
  );
}

export function renderSharedText(
  text: XmlText,
  { schema, mapping, versions, previous }: RenderOptions,
): Node[] {
  const before = previous?.get(text);
  const threads = Array.isArray(before) ? threadStatesOf(before) : undefined;
  const runs = text.toDelta(
    versions?.snapshot,
    versions?.prevSnapshot,
    versions?.describeChange as Parameters<XmlText['toDelta']>[2],
  );
  const nodes: Node[] = [];
  for (const { insert, attributes } of runs) {
    if (typeof insert !== 'string') {
      mapping.leftOut.add(text);
      return [];
    }
    const node = schema.text(insert, marksFromShared(schema, attributes, threads));
    const last = nodes.at(-1);
    // What only other clients show parts no text here.
    if (last?.sameMarkup(node)) nodes[nodes.length - 1] = schema.text(last.text! + insert, node.marks);
    else nodes.push(node);
  }
  mapping.leftOut.delete(text);
  mapping.set(text, nodes);
  return nodes;
}

/** What stands for the children where a node of the type takes them; the others are left out. */
function renderChildren(
  parent: SharedParent,
  type: NodeType,
  options: RenderOptions,
  children = childrenOf(parent, options.versions),
): Node[] {
  const { mapping } = options;
  const nodes: Node[] = [];
  let match = type.contentMatch;
  for (const child of children as SharedType[]) {
    const isKnown = isSharedChild(child);
    const known = isKnown ? mapping.get(child) : undefined;
    let made: readonly Node[] = [];
    if (known) made = Array.isArray(known) ? known : [known as Node];
    else if (child instanceof XmlText) made = renderSharedText(child, options);
    else if (child instanceof XmlElement) {
      const node = renderSharedElement(child, options);
      made = node ? [node] : [];
    }
    const isEmptiedText = child instanceof XmlText && type.inlineContent;
    let next: ContentMatch | null = made.length || isEmptiedText ? match : null;
    for (const node of made)
      next = type.allowsMarks(node.marks) ? (next?.matchType(node.type) ?? null) : null;
    if (next && !(child instanceof XmlText && mapping.leftOut.has(child))) {
      mapping.leftOut.delete(child);
      match = next;
      nodes.push(...made);
    } else {
      mapping.leftOut.add(child);
      mapping.delete(child);
    }
  }
  return nodes;
}

/** What a version has lost still has the attributes of the one before. */
const attributesOf = (element: XmlElement, versions?: Versions): Attrs =>
  element.getAttributes(
    versions && (isVisible(element._item, versions.snapshot) ? versions.snapshot : versions.prevSnapshot),
  );

function changeOf(element: XmlElement, { snapshot, prevSnapshot, describeChange }: Versions) {
  const item = element._item;
  const describe = (type: 'added' | 'removed') => describeChange?.(type, item!.id) ?? { type };
  if (!isVisible(item, snapshot)) return describe('removed');
  return isVisible(item, prevSnapshot) ? null : describe('added');
}

/**
 * The schema throws range errors as well, for what it can't take. No regular expression: that one would fail in
 * its own way where the stack is full.
 */
const isOverflow = (error: unknown) => error instanceof RangeError && error.message.includes('call stack');

/** The editor's node for a shared element; null when its schema can't take the element. */
export function renderSharedElement(element: XmlElement, options: RenderOptions): Node | null {
  const { schema, mapping, versions, previous, useFallback } = options;
  const type = schema.nodes[element.nodeName];
  const isOwn = type && type !== schema.topNodeType && !type.isText;
  let node: Node | null = null;
  try {
    if (isOwn) {
      const before = previous?.get(element);
      const own = attributesOf(element, versions);
      const shared = cleanNodeAttrs(type, own);
      if (versions) shared.ychange = changeOf(element, versions);
      const attrs = withPrivateAttrs(type, shared, Array.isArray(before) ? undefined : (before as Node));
      const formats = type.isInline ? own[formatsAttribute] : undefined;
      const marks = marksFromShared(schema, typeof formats === 'object' && formats ? formats : undefined);
      node = type.createAndFill(attrs, renderChildren(element, type, options), marks);
      if (node && type.spec.tableRole === 'table' && !versions) node = squareTable(element, node, mapping);
      // Attributes come as others wrote them: what can't be drawn or saved must not reach the view.
      if (node) type.spec.toDOM?.(node);
      if (node && !node.isTextblock) type.spec.toVQML?.(node);
    } else if (useFallback && !type) {
      node = schema.nodes.fallback.create({ originalyfrag: describeElement(element) });
    }
  } catch (error) {
    // What is too deep for this page must not go missing in silence: the note can't be shown.
    if (isOverflow(error)) throw error;
    node = null;
  }
  if (node) mapping.set(element, node);
  else mapping.delete(element);
  return node;
}

/** A whole document of the shared fragment. */
export function renderDoc(fragment: SharedParent, options: RenderOptions, children?: unknown[]): Node {
  const { topNodeType } = options.schema;
  const doc = topNodeType.createAndFill(null, renderChildren(fragment, topNodeType, options, children));
  if (!doc) throw new Error('the shared document makes no note');
  options.mapping.set(fragment, doc);
  return doc;
}
