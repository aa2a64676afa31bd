import type { Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import {
  ContentType,
  createAbsolutePositionFromRelativePosition,
  createID,
  createRelativePositionFromTypeIndex,
  type Doc,
  findRootTypeKey,
  getState,
  type ID,
  Item,
  RelativePosition,
  type XmlElement,
  type XmlFragment,
  XmlText,
} from 'yjs';
import type { SharedType } from '../moves/letters';
import { type Mapping, type SharedChild, type SharedParent, sizeOf } from './sharedTypes';

export interface RelativeSelection {
  anchor: RelativePosition;
  head: RelativePosition;
}

export interface DisplacedPosition {
  /** The place has moved away from where the position was made, or is gone. */
  displacement: boolean | null;
  absolutePosition: number | null;
}

/** What the conversions need of the binding. */
export interface PositionSource {
  readonly doc: Doc;
  readonly type: XmlFragment;
  readonly mapping: Mapping;
}

/** The place right before a shared child. */
function beforeChild(parent: SharedParent, child: SharedChild): RelativePosition {
  const item = parent._item;
  return new RelativePosition(
    item?.id ?? null,
    item ? null : findRootTypeKey(parent),
    (child as SharedType)._item!.id,
  );
}

const endOf = (parent: SharedParent) => createRelativePositionFromTypeIndex(parent, parent.length);

/** The children's nodes, when each child has one: their sizes can be added up without looking each up. */
function blocksOf(parent: SharedType, mapping: Mapping): readonly Node[] | undefined {
  const node = mapping.get(parent) as Node | undefined;
  const isAligned = node?.content && !node.inlineContent && node.childCount === parent._length;
  return isAligned && !mapping.leftOut.size ? node.content.content : undefined;
}

/**
 * A place in the editor's document as one that follows what others write. It holds to what is behind it; in a
 * line, with an `assoc` below 0, to what is before it.
 */
export function toRelativePosition(
  pos: number,
  fragment: XmlFragment,
  mapping: Mapping,
  assoc = 0,
): RelativePosition {
  if (pos === 0) return createRelativePositionFromTypeIndex(fragment, 0);
  let parent: SharedParent = fragment;
  let left = pos;
  for (;;) {
    let entered: SharedParent | undefined;
    const blocks = blocksOf(parent, mapping);
    if (blocks) {
      let index = 0;
      while (index < blocks.length && left >= blocks[index].nodeSize) left -= blocks[index++].nodeSize;
      if (index === blocks.length) return endOf(parent);
      const child = parent.get(index) as XmlElement;
      if (left === 0) return beforeChild(parent, child);
      parent = child;
      left--;
      continue;
    }
    const holdsLeft = assoc < 0 && mapping.nodeOf(parent)?.inlineContent;
    if (holdsLeft && left === 0) return createRelativePositionFromTypeIndex(parent, 0, assoc);
    for (const child of mapping.shownChildren(parent)) {
      const size = sizeOf(child, mapping);
      if (child instanceof XmlText) {
        if (size >= left) return createRelativePositionFromTypeIndex(child, left, holdsLeft ? assoc : 0);
      } else if (holdsLeft && left === size) return new RelativePosition(null, null, child._item!.id, assoc);
      else if (left === 0) return beforeChild(parent, child);
      else if (left < size) {
        entered = child;
        break;
      }
      left -= size;
    }
    if (!entered) return endOf(parent);
    parent = entered;
    left--;
  }
}

const isFallback = (mapping: Mapping, type: SharedType) =>
  (mapping.get(type) as Node | undefined)?.type?.name === 'fallback';

/** The size of all that stands before a shared child, which may be deleted itself. */
function sizeBefore(child: SharedType, parent: SharedParent, mapping: Mapping): number {
  const blocks = blocksOf(parent, mapping);
  let index = 0;
  let size = 0;
  for (let item = child._item?.left; item; item = item.left) {
    if (item.deleted || !(item.content instanceof ContentType)) continue;
    if (blocks) index++;
    else size += sizeOf(item.content.type, mapping);
  }
  for (let i = 0; i < index; i++) size += blocks![i].nodeSize;
  return size;
}

/** Where an index of a shared type is in the editor's document. */
function editorPositionOf(
  fragment: XmlFragment,
  place: SharedType,
  index: number,
  mapping: Mapping,
): number | null {
  let type = place;
  let offset = 0;
  if (type instanceof XmlText) offset = index;
  else if (!type._item?.deleted) {
    if (type !== fragment) offset = 1;
    // A list of all children would be made for each thread at each letter of somebody else.
    for (let item = type._start, left = index; item && left > 0; item = item.right) {
      if (item.deleted || !item.countable) continue;
      left -= item.length;
      if (item.content instanceof ContentType) offset += sizeOf(item.content.type, mapping);
    }
  }
  while (type !== fragment) {
    const parent = type._item?.parent as SharedParent | undefined;
    if (!parent?.toArray) return null;
    // What stands for a whole shared subtree has only a place of its own.
    if (isFallback(mapping, type)) offset = 0;
    if (!parent._item?.deleted) {
      offset += sizeBefore(type, parent, mapping) + (parent === fragment ? 0 : 1);
    }
    type = parent;
  }
  return offset;
}

export function toEditorPosition(
  doc: Doc,
  fragment: XmlFragment,
  position: RelativePosition,
  mapping: Mapping,
): number | null {
  const place = createAbsolutePositionFromRelativePosition(position, doc);
  return place && editorPositionOf(fragment, place.type, place.index, mapping);
}

/** An item as an undo has put it back, with how far into it the id points. */
function followRedone(doc: Doc, start: ID): { item: Item; offset: number } | null {
  let id = start;
  for (;;) {
    if (getState(doc.store, id.client) <= id.clock) return null;
    const structs = doc.store.clients.get(id.client) ?? [];
    let [low, high] = [0, structs.length - 1];
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (structs[middle].id.clock <= id.clock) low = middle;
      else high = middle - 1;
    }
    const item = structs[low];
    if (!(item instanceof Item)) return null;
    const offset = id.clock - item.id.clock;
    if (!item.redone) return { item, offset };
    id = createID(item.redone.client, item.redone.clock + offset);
  }
}

/** Like `toEditorPosition`, but says whether the place itself still stands. */
export function toEditorPositionWithDisplacement(
  doc: Doc,
  fragment: XmlFragment,
  { item: itemID, type: typeID, tname, assoc }: RelativePosition,
  mapping: Mapping,
): DisplacedPosition {
  const nowhere = { displacement: null, absolutePosition: null };
  if (!itemID) {
    const owner = typeID && followRedone(doc, typeID)?.item;
    if (owner && !(owner.content instanceof ContentType)) return nowhere;
    const type = owner
      ? (owner.content as ContentType).type
      : tname === null
        ? undefined
        : tname === findRootTypeKey(fragment)
          ? fragment
          : undefined;
    if (!type) return nowhere;
    const index = assoc >= 0 ? type._length : 0;
    return { displacement: false, absolutePosition: editorPositionOf(fragment, type, index, mapping) };
  }
  const found = followRedone(doc, itemID);
  if (!found) return nowhere;
  const { item, offset } = found;
  const parent = item.parent as SharedType;
  const isParentGone = !!parent._item?.deleted;
  let index = 0;
  if (!isParentGone) {
    for (let left = item.left; left; left = left.left)
      if (!left.deleted && left.countable) index += left.length;
    index += item.deleted || !item.countable ? -1 : offset + (assoc >= 0 ? 0 : 1);
  }
  return {
    displacement: item.deleted || isParentGone,
    absolutePosition: editorPositionOf(fragment, parent, Math.max(index, 0), mapping),
  };
}

function selectionAt(
  { type, mapping }: Pick<PositionSource, 'type' | 'mapping'>,
  anchor: number,
  head: number,
): RelativeSelection {
  return {
    anchor: toRelativePosition(anchor, type, mapping),
    head: toRelativePosition(head, type, mapping),
  };
}

export function relativeSelection(
  binding: PositionSource,
  { selection }: Pick<EditorState, 'selection'>,
): RelativeSelection {
  if (selection instanceof CellSelection)
    return selectionAt(binding, selection.$anchorCell.pos, selection.$headCell.pos);
  return selectionAt(binding, selection.anchor, selection.head);
}

/** A range then ends on its last character, and not behind it. */
export function relativeSelectionTrimmed(binding: PositionSource, state: EditorState): RelativeSelection {
  const { anchor, head } = state.selection;
  if (state.selection instanceof CellSelection || anchor === head) return relativeSelection(binding, state);
  return selectionAt(binding, anchor > head ? anchor - 1 : anchor, head > anchor ? head - 1 : head);
}
