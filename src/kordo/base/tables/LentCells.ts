import type { Node } from 'prosemirror-model';
import { Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellBookmark, CellSelection } from 'prosemirror-tables';
import type { Mappable } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { isTableCell } from './tableFinders';

/** What the history keeps of them. */
class LentCellsBookmark extends CellBookmark {
  constructor(
    { anchor, head }: CellBookmark,
    private readonly writer: number,
  ) {
    super(anchor, head);
  }

  override map(mapping: Mappable): CellBookmark {
    return new LentCellsBookmark(super.map(mapping), mapping.map(this.writer, -1));
  }

  override resolve(doc: Node): Selection {
    return lentAlike(super.resolve(doc), this.writer);
  }
}

/**
 * Cells that a menu or a command has selected, or whose writer has ticked a box or set a value since. They are what is
 * copied, cut, changed or pasted over next. But any key that writes, deletes or leads on means the place where the writer
 * was, and leaves their text alone.
 */
export class LentCells extends CellSelection {
  constructor(
    { $anchorCell, $headCell }: CellSelection,
    /** A place in their table. */
    readonly writer: number,
  ) {
    super($anchorCell, $headCell);
  }

  override map(doc: Node, mapping: Mappable): Selection {
    return lentAlike(super.map(doc, mapping), mapping.map(this.writer, -1));
  }

  override getBookmark(): CellBookmark {
    return new LentCellsBookmark(super.getBookmark(), this.writer);
  }

  /** Where one writes on: at the end of the cell if its text is another now, and of the first one if the cell has gone. */
  get caret(): Selection {
    const { doc } = this.$anchorCell;
    const $writer = doc.resolve(this.writer);
    if ($writer.parent.isTextblock) return Selection.near($writer);
    const end = isTableCell($writer.parent) ? $writer.end() : endOfFirst(this);
    return Selection.near(doc.resolve(end), -1);
  }
}

const lentAlike = (selection: Selection, writer: number): Selection =>
  selection instanceof CellSelection ? new LentCells(selection, writer) : selection;

const endOfFirst = ({ ranges }: CellSelection): number => Math.min(...ranges.map(({ $to }) => $to.pos));

/** For whatever selects cells, or leaves others selected than one has chosen; `before` is what was selected until then. */
export function lendCells(tr: Transaction, before = tr.selection): Transaction {
  const { selection } = tr;
  if (!(selection instanceof CellSelection)) return tr;
  if (selection === before && selection instanceof LentCells) return tr;
  const writer =
    before instanceof LentCells ? before.writer : before instanceof TextSelection ? before.to : 0;
  const now = tr.mapping.map(writer, -1);
  const { $anchorCell } = selection;
  const isInTable = now > $anchorCell.start(-1) && now < $anchorCell.end(-1);
  return tr.setSelection(new LentCells(selection, isInTable ? now : endOfFirst(selection)));
}

/** From cells that a menu or a command has selected to where one writes on. False: others are selected, or none. */
export function leaveLentCells(view: EditorView): boolean {
  const { selection, tr } = view.state;
  if (!view.editable || !(selection instanceof LentCells)) return false;
  view.dispatch(tr.setSelection(selection.caret));
  return true;
}
