import type { Node } from 'prosemirror-model';
import { type Doc, XmlElement, type XmlFragment, XmlText } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { KordoNodeSpec } from '../../base/schema/specTypes';
import { elementOfDescription } from './elementDescription';
import { commentIdsIn, sharedAttrsOf, shownAttributes } from './sharedMarks';
import {
  type Group,
  groupChildren,
  isGroupOfText,
  type Mapping,
  type SharedChild,
  type SharedParent,
} from './sharedTypes';

type Attrs = Record<string, any>;

const specOf = (node: Node) => (node.type.spec as KordoNodeSpec).attrs ?? {};

/** What a node's attributes are in the shared document. */
function sharedNodeAttrs(node: Node): Attrs {
  const specs = specOf(node);
  const result: Attrs = {};
  for (const name in node.attrs) {
    const value = node.attrs[name];
    if (value !== null && value !== undefined && name !== 'ychange' && !specs[name]?.yPrivate)
      result[name] = value;
  }
  return result;
}

export function sameAttrs(a: Attrs, b: Attrs): boolean {
  const names = Object.keys(a).filter(name => a[name] !== null);
  return (
    names.length === Object.keys(b).filter(name => b[name] !== null).length &&
    names.every(
      name =>
        name === 'ychange' ||
        a[name] === b[name] ||
        (typeof a[name] === 'object' &&
          typeof b[name] === 'object' &&
          b[name] !== null &&
          sameAttrs(a[name], b[name])),
    )
  );
}

/** Whether a shared text reads as these text nodes do. */
export function sameTextRuns(text: XmlText, nodes: readonly Node[]): boolean {
  const runs = text.toDelta() as { insert: unknown; attributes?: Attrs }[];
  if (runs.length !== nodes.length) return false;
  return runs.every(({ insert, attributes = {} }, i) => {
    const { marks, text: written } = nodes[i];
    const names = new Set(marks.map(({ type }) => type.name));
    if (insert !== written || Object.keys(attributes).length !== names.size) return false;
    return marks.every(({ type, attrs }) =>
      type.spec.excludes === ''
        ? type.name === 'comment' && commentIdsIn(attributes).includes(attrs.id)
        : sameAttrs(attributes[type.name] ?? {}, attrs),
    );
  });
}

export function sameTypeAndNode(type: SharedChild, content: Group): boolean {
  if (isGroupOfText(content)) return type instanceof XmlText && sameTextRuns(type, content);
  if (!(type instanceof XmlElement) || type.nodeName !== content.type.name) return false;
  const groups = groupChildren(content);
  const children = shownIn(type);
  return (
    children.length === groups.length &&
    sameAttrs(type.getAttributes(), sharedNodeAttrs(content)) &&
    children.every((child, i) => sameTypeAndNode(child, groups[i]))
  );
}

/** A block that stands for an element outside the schema: the element stays as it is. */
const standsFor = (known: Group | undefined, content: Group) =>
  !!known &&
  !isGroupOfText(known) &&
  !isGroupOfText(content) &&
  known.type.name === 'fallback' &&
  known.type === content.type &&
  known.attrs.originalyfrag === content.attrs.originalyfrag;

function isMapped(child: SharedChild, content: Group, mapping: Mapping): boolean {
  const known = mapping.get(child);
  if (known === content) return true;
  if (Array.isArray(known))
    return (
      isGroupOfText(content) &&
      known.length === content.length &&
      known.every((node, i) => node === content[i])
    );
  return standsFor(known as Node | undefined, content);
}

function matches(child: SharedChild, content: Group, mapping: Mapping): boolean {
  if (isMapped(child, content, mapping)) {
    mapping.set(child, content);
    return true;
  }
  if (!sameTypeAndNode(child, content)) return false;
  recordAll(child, content, mapping);
  return true;
}

/** Those inside are needed too, to find positions. */
function recordAll(child: SharedChild, content: Group, mapping: Mapping): void {
  mapping.set(child, content);
  if (isGroupOfText(content) || child instanceof XmlText) return;
  const groups = groupChildren(content);
  shownIn(child).forEach((inner, i) => {
    recordAll(inner, groups[i], mapping);
  });
}

/** How well a shared element fits a node: how many children it could keep. */
export function childMatchScore(element: XmlElement, node: Node, mapping: Mapping) {
  const children = shownIn(element);
  const groups = groupChildren(node);
  const count = Math.min(children.length, groups.length);
  let foundMappedChild = false;
  const fits = (child: SharedChild, group: Group) => {
    const mapped = isMapped(child, group, mapping);
    foundMappedChild ||= mapped;
    return mapped || sameTypeAndNode(child, group);
  };
  let left = 0;
  while (left < count && fits(children[left], groups[left])) left++;
  let right = 0;
  while (left + right < count && fits(children.at(-1 - right)!, groups.at(-1 - right)!)) right++;
  return { score: left + right, foundMappedChild };
}

/** Where two texts differ: the length of what they share at the start and at the end. */
function commonEnds(before: string, after: string): [start: number, end: number] {
  const isHigh = (code: number) => code >= 0xd800 && code < 0xdc00;
  const isLow = (code: number) => code >= 0xdc00 && code < 0xe000;
  const count = Math.min(before.length, after.length);
  let start = 0;
  while (start < count && before[start] === after[start]) start++;
  if (start > 0 && isHigh(before.charCodeAt(start - 1))) start--;
  let end = 0;
  while (end < count - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  if (end > 0 && isLow(before.charCodeAt(before.length - end))) end--;
  return [start, end];
}

export function writeSharedText(text: XmlText, nodes: readonly Node[], mapping: Mapping): void {
  const { schema } = nodes[0].type;
  const runs = text.toDelta() as { insert: string; attributes?: Attrs }[];
  mapping.set(text, nodes);
  const before = runs.map(({ insert }) => insert).join('');
  const after = nodes.map(node => node.text).join('');
  const [start, end] = commonEnds(before, after);
  const removed = before.length - start - end;
  if (removed) text.delete(start, removed);
  const added = after.slice(start, after.length - end);
  if (added) text.insert(start, added);

  const cleared: Attrs = {};
  for (const { attributes } of runs)
    for (const name of shownAttributes(schema, attributes)) cleared[name] = null;
  const formats = nodes.map(node => ({ ...cleared, ...sharedAttrsOf(node) }));
  if (formats.some(format => Object.keys(format).length))
    text.applyDelta(nodes.map((node, i) => ({ retain: node.text!.length, attributes: formats[i] })));
}

/** A new shared element or text for what the editor holds. */
export function buildSharedType(content: Group, mapping: Mapping): SharedChild {
  if (isGroupOfText(content)) {
    const text = new XmlText();
    text.applyDelta(content.map(node => ({ insert: node.text, attributes: sharedAttrsOf(node) })));
    mapping.set(text, content);
    return text;
  }
  if (content.type.name === 'fallback' && content.attrs.originalyfrag) {
    try {
      const element = elementOfDescription(content.attrs.originalyfrag);
      mapping.set(element, content);
      return element;
    } catch {
      // Markup can bring a block whose description says nothing; it stays what it is.
    }
  }
  const element = new XmlElement(content.type.name);
  const attrs = sharedNodeAttrs(content);
  for (const name in attrs) element.setAttribute(name, attrs[name]);
  element.insert(
    0,
    groupChildren(content).map(group => buildSharedType(group, mapping)),
  );
  mapping.set(element, content);
  return element;
}

function writeAttributes(element: XmlElement, node: Node): void {
  const specs = specOf(node);
  const shared: Attrs = element.getAttributes();
  for (const name in node.attrs) {
    if (name === 'ychange' || specs[name]?.yPrivate) continue;
    const value = node.attrs[name];
    if (value === null || value === undefined) {
      if (name in shared) element.removeAttribute(name);
    } else if (!deepEqual(shared[name], value)) element.setAttribute(name, value);
  }
}

/** An emptied text stays, so that what another types into it at the same time stays too. */
const isEmptyText = (child: SharedChild) => child instanceof XmlText && child.length === 0;

const shownIn = (element: XmlElement): SharedChild[] =>
  (element.toArray() as SharedChild[]).filter(child => !isEmptyText(child));

/** The children that show in the editor, by their place among all. */
class ShownChildren {
  private readonly all: SharedChild[];
  private readonly shown: SharedChild[];

  constructor(
    private readonly parent: SharedParent,
    private readonly mapping: Mapping,
    holdsText: boolean,
  ) {
    this.all = parent.toArray() as SharedChild[];
    const { leftOut } = mapping;
    const isShown = (child: SharedChild) => !leftOut.has(child) && !isEmptyText(child);
    this.shown = leftOut.size || holdsText ? this.all.filter(isShown) : this.all;
  }

  get count(): number {
    return this.shown.length;
  }

  at(index: number): SharedChild {
    return this.shown[index];
  }

  /** Puts new children in the place of some. */
  replace(index: number, removed: number, groups: readonly Group[]): void {
    const { all, shown, parent, mapping } = this;
    const isWhole = shown === all;
    let place = index < shown.length ? all.indexOf(shown[index], index) : all.length;
    const gone = isWhole ? all.slice(index, index + removed) : shown.splice(index, removed);
    for (const child of gone) mapping.delete(child);
    if (isWhole && removed) {
      parent.delete(index, removed);
      all.splice(index, removed);
    } else {
      for (const child of gone) {
        const at = all.indexOf(child);
        // A text is emptied where it stands alone; others may be typing in it.
        if (child instanceof XmlText && !groups.length && removed === 1) {
          if (child.length) child.delete(0, child.length);
          continue;
        }
        parent.delete(at, 1);
        all.splice(at, 1);
      }
    }
    if (!groups.length) return;
    place = Math.min(place, all.length);
    const [first, ...rest] = groups;
    const emptied = place > 0 ? all[place - 1] : undefined;
    const added: SharedChild[] = [];
    if (isGroupOfText(first) && emptied instanceof XmlText && isEmptyText(emptied)) {
      writeSharedText(emptied, first, mapping);
      if (!isWhole) shown.splice(index, 0, emptied);
      index++;
    } else added.push(buildSharedType(first, mapping));
    for (const group of rest) added.push(buildSharedType(group, mapping));
    if (!added.length) return;
    parent.insert(place, added);
    all.splice(place, 0, ...added);
    if (!isWhole) shown.splice(index, 0, ...added);
  }
}

/**
 * How many of a node's children, from the start or the end, are the very nodes that stood there when the
 * element was last equal to its node. Typing in a long note passes over all other blocks like this.
 */
function untouched(
  before: Node | undefined,
  node: Node,
  count: number,
  fromEnd: boolean,
  most: number,
): number {
  if (!before || node.inlineContent || before.childCount !== count) return 0;
  const [was, is] = [before.content.content, node.content.content];
  let same = 0;
  if (fromEnd) while (same < most && was[was.length - 1 - same] === is[is.length - 1 - same]) same++;
  else while (same < most && was[same] === is[same]) same++;
  return same;
}

/**
 * Takes over what plugins made of a shown document, as far as it is private to this client. The rest is
 * written with the next change.
 */
export function adoptShown(fragment: XmlFragment, doc: Node, mapping: Mapping): void {
  const children = new ShownChildren(fragment, mapping, false);
  let isSame = children.count === doc.childCount;
  for (let i = 0; isSame && i < doc.childCount; i++) {
    const [child, node] = [children.at(i), doc.child(i)];
    if (mapping.get(child) !== node) isSame = matches(child, node, mapping);
  }
  if (isSame) mapping.set(fragment, doc);
  else mapping.delete(fragment);
}

const nodeLike = (child: SharedChild, content: Group): content is Node =>
  child instanceof XmlElement && !isGroupOfText(content) && child.nodeName === content.type.name;

/**
 * Makes a shared element, or the note's fragment, equal to the editor's node, by the smallest change that
 * merges well with what others write at the same time. `changed` gathers the nodes that were written anew.
 */
export function writeFragment(
  doc: Doc,
  type: SharedParent,
  node: Node,
  mapping: Mapping,
  changed?: Node[],
): void {
  if (type instanceof XmlElement) {
    if (type.nodeName !== node.type.name) throw new Error('node name mismatch!');
    writeAttributes(type, node);
  }
  const before = mapping.get(type) as Node | undefined;
  mapping.set(type, node);

  const groups = groupChildren(node);
  const children = new ShownChildren(type, mapping, node.inlineContent);
  const count = Math.min(children.count, groups.length);
  let left = untouched(before, node, children.count, false, count);
  while (left < count && matches(children.at(left), groups[left], mapping)) left++;
  let right = untouched(before, node, children.count, true, Math.max(count - left - 1, 0));
  while (
    left + right + 1 < count &&
    matches(children.at(children.count - 1 - right), groups[groups.length - 1 - right], mapping)
  )
    right++;

  const patch = (child: SharedChild, content: Node) =>
    writeFragment(doc, child as XmlElement, content, mapping, changed);

  doc.transact(() => {
    while (children.count - left - right > 0 && groups.length - left - right > 0) {
      const first = children.at(left);
      const firstGroup = groups[left];
      if (first instanceof XmlText && isGroupOfText(firstGroup)) {
        if (!sameTextRuns(first, firstGroup)) writeSharedText(first, firstGroup, mapping);
        else mapping.set(first, firstGroup);
        left++;
        continue;
      }
      if (changed) {
        children.replace(left, 1, [firstGroup]);
        if (!isGroupOfText(firstGroup)) changed.push(firstGroup);
        left++;
        continue;
      }
      const last = children.at(children.count - 1 - right);
      const lastGroup = groups[groups.length - 1 - right];
      const canPatchLeft = nodeLike(first, firstGroup);
      let patchesLeft = canPatchLeft;
      const canPatchRight = nodeLike(last, lastGroup);
      if (canPatchLeft && canPatchRight) {
        const onLeft = childMatchScore(first as XmlElement, firstGroup, mapping);
        const onRight = childMatchScore(last as XmlElement, lastGroup, mapping);
        if (onLeft.foundMappedChild !== onRight.foundMappedChild) patchesLeft = onLeft.foundMappedChild;
        else patchesLeft = onLeft.score >= onRight.score;
      }
      if (patchesLeft) {
        patch(first, firstGroup as Node);
        left++;
      } else if (canPatchRight) {
        patch(last, lastGroup);
        right++;
      } else {
        children.replace(left, 1, [firstGroup]);
        left++;
      }
    }
    const surplus = children.count - left - right;
    const missing = groups.slice(left, groups.length - right);
    if (surplus > 0 || missing.length) children.replace(left, surplus, missing);
  }, pluginKeys.ySync);
}
