import type { Node } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection, inSameTable } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { type RelativePosition, type Transaction as SharedTransaction, XmlElement } from 'yjs';
import { platform } from '../../base/config/platform';
import { textBeside } from '../../base/document/places';
import type { SharedPlaces } from '../../base/editor/sharedMetas';
import { hasRole } from '../../base/schema/nodeRoles';
import { LentCells, lendCells } from '../../base/tables/LentCells';
import { isTableCell } from '../../base/tables/tableFinders';
import { openingCaret } from '../../base/writer/beginAt';
import type { MergeMender } from '../moves/crossing/MergeMender';
import { type Counts, isAlive, isGone, letterId } from '../moves/letters';
import {
  findElement,
  findSelection,
  findText,
  type KeptSelection,
  keepSelection,
  type LetterSource,
  lineEnd,
} from './keptSelection';
import { toEditorPosition, toRelativePosition } from './relativePositionMapping';

/** Keeps what is selected with its text, its block or its cells while others write. */
export class SelectionKeeper {
  /** The last letter of what another writes over the word behind which the caret is. */
  private overwriting?: RelativePosition['item'];

  constructor(
    private readonly source: LetterSource,
    private readonly view: EditorView,
    private readonly mender: MergeMender,
  ) {}

  keep(): KeptSelection {
    return keepSelection(this.source, this.view.state, this.overwriting);
  }

  /** Gives the editor the selection in what others have made of the note. Without one it begins at the top. */
  restore(tr: Transaction, kept: KeptSelection | null, shown: SharedTransaction): void {
    const { selection } = this.view.state;
    if (!kept) tr.setSelection(openingCaret(tr.doc));
    if (kept && selection instanceof NodeSelection) this.restoreBlock(tr, selection.node);
    if (kept && selection instanceof CellSelection && this.restoreCells(tr, selection, shown)) return;
    if (!kept || !(selection instanceof TextSelection || selection instanceof CellSelection)) return;
    // So does a caret in a cell that only this page has.
    const { $head: $caret } = selection;
    if ($caret.depth > 1 && this.source.mapping.fillers.has($caret.node(-1))) return;
    const found = findSelection(this.source, kept);
    if (!found) return;
    const { anchor, head } = found;
    const size = tr.doc.content.size;
    const [$anchor, $head] = [anchor, head].map(pos => {
      const $pos = tr.doc.resolve(Math.min(pos, size));
      if (!(kept.endsLine || kept.behind) || !this.isTypedHere($pos.pos, shown)) return $pos;
      if (kept.endsLine) return tr.doc.resolve(lineEnd($pos));
      const behind = toEditorPosition(this.source.doc, this.source.type, kept.behind!, this.source.mapping);
      return behind !== null && behind <= $pos.end() && behind > pos ? tr.doc.resolve(behind) : $pos;
    });
    this.overwriting = this.overwrittenTo($head.pos, kept, shown);
    const inRows =
      kept.areCells && [$anchor, $head].every(({ parent }) => parent.type.spec.tableRole === 'row');
    let restored: Selection | undefined;
    if (inRows && $anchor.nodeAfter && $head.nodeAfter) restored = new CellSelection($anchor, $head);
    else if ([selection.$anchor, $anchor, $head].every(({ parent }) => hasRole(parent, 'list')))
      // An item that is held together with the list below it.
      restored = new TextSelection($anchor, $head);
    else if (!inRows) restored = TextSelection.between($anchor, $head);
    if (!restored || restored.eq(tr.selection)) return;
    tr.setSelection(restored);
    if (selection instanceof LentCells) lendCells(tr, selection);
  }

  /** The last letter that another has put in place of what was before the caret; also one of those that follow it. */
  private overwrittenTo(pos: number, { head, behind }: KeptSelection, shown: SharedTransaction) {
    if (!behind && (!head.item || isAlive(this.source.doc, letterId(head.item)))) return;
    const { item } = toRelativePosition(pos, this.source.type, this.source.mapping, -1);
    if (item?.client === this.source.doc.clientID) return;
    return behind || this.isTyped(item, shown) ? item : undefined;
  }

  /** Whether the letter behind a place was just typed there. */
  private isTypedHere(pos: number, shown: SharedTransaction): boolean {
    return this.isTyped(toRelativePosition(pos, this.source.type, this.source.mapping).item, shown);
  }

  /** Whether a letter is new; it didn't come from a line that was joined to this one. */
  private isTyped(item: RelativePosition['item'], { beforeState }: SharedTransaction): boolean {
    const isNew = item && item.clock >= (beforeState.get(item.client) ?? 0);
    return !!isNew && !this.source.ledger.sourceOf(letterId(item));
  }

  /** Where a node that was on show stands now; nothing for one that the shared document never had. */
  readonly findNode = (node: Node): number | null | undefined => {
    const element = this.source.mapping.elementOf(node);
    return element && findElement(this.source, element);
  };

  /** Finds text that was on show before a change of the shared document. */
  textFinder(before: Node, shown?: SharedTransaction): SharedPlaces['ofText'] {
    let stood: Counts | undefined;
    return (pos, side) => {
      const $pos = before.resolve(pos);
      const line = shown && $pos.parent.isTextblock && this.source.mapping.elementOf($pos.parent);
      if (!(line instanceof XmlElement)) return;
      stood ??= this.mender.stoodBefore(shown!);
      return findText(this.source, line, stood, $pos, side);
    };
  }

  /** A selected block stays selected where another has moved it; nothing else takes its place. */
  private restoreBlock(tr: Transaction, block: Node): void {
    const pos = this.findNode(block);
    if (pos === undefined) return;
    const node = pos === null ? null : tr.doc.nodeAt(Math.min(pos, tr.doc.content.size));
    if (node && (node.type === block.type || (node.isTextblock && block.isTextblock))) {
      if (tr.selection.from !== pos || !(tr.selection instanceof NodeSelection))
        tr.setSelection(NodeSelection.create(tr.doc, pos!));
    } else if (tr.selection instanceof NodeSelection) {
      const caret = textBeside(tr.doc.resolve(tr.selection.from));
      if (caret) tr.setSelection(caret);
    }
  }

  /** Of selected cells those stay selected that are left, and none that stood beside them. False: all are where they were. */
  private restoreCells(tr: Transaction, selection: CellSelection, shown: SharedTransaction): boolean {
    const selected: Node[] = [];
    selection.forEachCell(cell => selected.push(cell));
    const isMissing = (cell: Node) => {
      const element = this.source.mapping.elementOf(cell);
      return !!element && isGone(element);
    };
    if (!selected.some(isMissing)) return false;
    const places = selected.flatMap(cell => this.findNode(cell) ?? []);
    const left = places.filter(pos => isTableCell(tr.doc.nodeAt(pos))).sort((a, b) => a - b);
    const [$first, $last] = [left[0], left[left.length - 1]].map(pos => tr.doc.resolve(pos ?? 0));
    if (left.length && inSameTable($first, $last)) {
      const cells = new CellSelection($first, $last);
      let isOwn = true;
      cells.forEachCell((cell, pos) => {
        isOwn &&= !cell.textContent || left.includes(pos);
      });
      tr.setSelection(isOwn ? cells : new CellSelection($last));
      if (selection instanceof LentCells) lendCells(tr, selection);
      return true;
    }
    const isLent = selection instanceof LentCells && !platform.getIsMobileClient();
    const writer = isLent && this.textFinder(this.view.state.doc, shown)(selection.writer, -1);
    if (writer && !writer.isGone) {
      tr.setSelection(Selection.near(tr.doc.resolve(writer.pos), -1));
      return true;
    }
    // Below the table: a key, or a command of the menu that the app may have open for them, would mean cells beside them.
    const table = tr.mapping.map(selection.$anchorCell.before(-1), -1);
    const caret = textBeside(tr.doc.resolve(table + (tr.doc.nodeAt(table)?.nodeSize ?? 0)));
    if (caret) tr.setSelection(caret);
    return true;
  }
}
