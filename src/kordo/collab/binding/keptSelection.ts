import type { ResolvedPos } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import { TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { compareIDs, RelativePosition, type XmlElement } from 'yjs';
import type { FollowedPlace } from '../../base/editor/sharedMetas';
import { hasRole } from '../../base/schema/nodeRoles';
import {
  type Counts,
  idOf,
  isAlive,
  isGone,
  itemOf,
  type Lines,
  letterId,
  parentOf,
  type SharedType,
  sharedId,
  typeIn,
} from '../moves/letters';
import type { MoveLedger } from '../moves/MoveLedger';
import type { Place } from '../moves/Mover';
import { placeInLine, placeInMovedLine, type WhereIs } from '../moves/rehome';
import {
  type PositionSource,
  type RelativeSelection,
  relativeSelection,
  toEditorPosition,
  toRelativePosition,
} from './relativePositionMapping';

/** A selection that stays with its text while others write. */
export interface KeptSelection extends RelativeSelection {
  /** A caret in a cell that is gone may lead to a place between cells, too: it selects none. */
  areCells?: boolean;
  /** The letter behind a caret that has none before it. */
  next?: RelativePosition;
  /** The caret is at the end of a line in which others have written last: it stays there while they go on. */
  endsLine?: boolean;
  /** The letter behind a caret whose word another is writing over: it stays before that one while they go on. */
  behind?: RelativePosition;
}

/** A caret holds to the letter before it, so that two who type at one place don't weave their words. */
export function keepSelection(
  source: PositionSource,
  state: Pick<EditorState, 'selection'>,
  overwriting?: RelativePosition['item'],
): KeptSelection {
  const { selection } = state;
  if (!(selection instanceof TextSelection))
    return { ...relativeSelection(source, state), areCells: selection instanceof CellSelection };
  const { anchor, head, to, empty, $head } = selection;
  const hold = (pos: number, assoc: number) => toRelativePosition(pos, source.type, source.mapping, assoc);
  const kept = { anchor: hold(anchor, anchor === to ? -1 : 0), head: hold(head, head === to ? -1 : 0) };
  if (!empty) return kept;
  if (!$head.parentOffset) return { ...kept, next: hold(head, 0) };
  const isOwn = kept.head.item?.client === source.doc.clientID;
  if (head === lineEnd($head)) return { ...kept, endsLine: !isOwn };
  return overwriting && compareIDs(kept.head.item, overwriting) ? { ...kept, behind: hold(head, 0) } : kept;
}

/** The end of the line of a place: a code block holds several. */
export function lineEnd($pos: ResolvedPos): number {
  const { parent, parentOffset } = $pos;
  const end = hasRole(parent, 'code') ? parent.textContent.indexOf('\n', parentOffset) : -1;
  return end < 0 ? $pos.end() : $pos.start() + end;
}

export interface LetterSource extends PositionSource {
  readonly lines: Lines;
  readonly whereIs: WhereIs;
  readonly ledger: MoveLedger;
}

function positionAt({ doc, lines }: LetterSource, { id, side }: Place): RelativePosition {
  const isLine = lines.holdsText(typeIn(itemOf(doc, id)!));
  if (isLine) return new RelativePosition(sharedId(id), null, null, 0);
  return new RelativePosition(null, null, sharedId(id), side === 'after' ? -1 : 0);
}

/** Where the letter that a position holds to has gone, or else the letters beside it. */
function placeOf(source: LetterSource, { item, type, assoc }: RelativePosition): Place | undefined {
  const { doc, lines, whereIs, ledger } = source;
  const held = item ?? type;
  if (!held || isAlive(doc, letterId(held))) return;
  const id = letterId(held);
  const struct = itemOf(doc, id);
  const line = struct && lines.around(struct);
  if (!line || !lines.holdsText(line) || (item && typeIn(struct) === line)) return;
  const moved = item ? whereIs(id) : undefined;
  if (moved !== undefined) return { id: moved, side: assoc < 0 ? 'after' : 'before' };
  if (!isGone(line)) return;
  const letters = lines.letters(line, () => true);
  const index = item ? letters.findIndex(letter => letter.id === id) : assoc < 0 ? 0 : letters.length;
  return placeInLine(line, letters, index, whereIs) ?? placeInMovedLine(ledger, lines, line);
}

/** Where a kept selection is in the editor's document now. */
export function findSelection(source: LetterSource, { anchor, head, next }: KeptSelection) {
  const { doc, type, mapping } = source;
  const withNext = next?.item ? placeOf(source, next) : undefined;
  const [from, to] = [anchor, head].map(position => {
    const place = withNext ?? placeOf(source, position);
    return toEditorPosition(doc, type, place ? positionAt(source, place) : position, mapping);
  });
  return from === null || to === null ? null : { anchor: from, head: to };
}

/** Where the letter right behind a place in a line is now, or with -1 the one before it. `stood` says what was there then. */
export function findText(
  source: LetterSource,
  line: XmlElement,
  stood: Counts,
  { parentOffset, parent }: ResolvedPos,
  side: 1 | -1,
): FollowedPlace | undefined {
  const { doc, type, mapping, lines, whereIs } = source;
  const letters = lines.letters(line, stood);
  if (letters.length !== parent.content.size) return;
  const own = letters[side > 0 ? parentOffset : parentOffset - 1];
  const id = own && whereIs(own.id);
  const place: Place | undefined =
    id === undefined
      ? placeInLine(line, letters, parentOffset, whereIs)
      : { id, side: side > 0 ? 'before' : 'after' };
  const pos = place && toEditorPosition(doc, type, positionAt(source, place), mapping);
  if (typeof pos !== 'number') return;
  return { pos, isGone: own ? id === undefined : false };
}

/**
 * What has become of an element: another may have moved it, or made something else of it. What only took in its words
 * was there before.
 */
function successorOf(
  { doc, lines, whereIs, ledger }: LetterSource,
  element: SharedType,
): SharedType | undefined {
  if (!isGone(element)) return element;
  const isSame = (type: SharedType) =>
    lines.holdsText(element) ? lines.holdsText(type) : lines.nodeTypeOf(type) === lines.nodeTypeOf(element);
  for (const line of lines.within(element, () => true))
    for (const id of [idOf(line), ...lines.letters(line, () => true).map(letter => letter.id)]) {
      const now = whereIs(id);
      const item = now === undefined ? undefined : itemOf(doc, now)!;
      let type = item && (typeIn(item) ?? (item.parent as SharedType));
      while (type && !isSame(type)) type = parentOf(type);
      const isMade = () => ledger.lineageOf(now!).some(id => ledger.sourceOf(id)?.span.move.hasMade(type));
      if (type && isMade()) return type;
    }
}

/** Where the node is that stands for an element, or for what has become of it. */
export function findElement(source: LetterSource, element: SharedType): number | null {
  const now = successorOf(source, element);
  if (!now) return null;
  const position = new RelativePosition(null, null, sharedId(idOf(now)), 0);
  return toEditorPosition(source.doc, source.type, position, source.mapping);
}
