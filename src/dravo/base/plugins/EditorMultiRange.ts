import type { Editor } from '../editor/Editor';
import { EditorLogger } from '../log/editorLog';
import { equal, selectRange } from '../range/rangePoints';

/** On which of the separately selected ranges a command runs. */
export enum Mode {
  NONE = 0,
  /** One after the other, until one says yes. */
  FIRST = 1,
  ALL = 2,
}

const log = new EditorLogger('dravo.EditorMultiRange');

/** A table's selection stands for whole cells. */
interface CellRange extends Range {
  fillContainer?: boolean;
}

/** Each range that a page has made slows every change of it down, so the same one is filled. */
export function fillContainer(range: CellRange): Range {
  if (range.fillContainer) range.selectNodeContents(range.commonAncestorContainer);
  return range;
}

/** Cells of a table that are selected as wholes, as the table code keeps them. */
export interface CellSelection {
  getCells(): HTMLTableCellElement[];
  /** The first one. */
  getPasteCell(): HTMLTableCellElement | null;
  getPastableHtml(dark: boolean): string;
  /** The one that keys write in. */
  getWrittenCell(): HTMLTableCellElement | null;
  /** Takes its marks off the table. */
  end(): void;
}

/** The ranges that are selected separately: the selected cells of a table. */
export class EditorMultiRange {
  private ranges: Range[] = [];
  /** Whose ranges they are. It ends when they are cleared. */
  cellSelection: CellSelection | null = null;
  private invoking = false;
  private at = -1;
  /** The one that counts as selected just now, for what runs on it. */
  visited: Range | null = null;
  private areTaken = false;
  /** What was selected before the last visit, and again after it. */
  private before?: Range;

  constructor(readonly editor: Editor) {}

  getTextRanges(): readonly Range[] {
    return this.ranges;
  }

  addTextRange(range: Range): void {
    if (!this.containsTextRange(range)) this.ranges.push(range);
  }

  removeTextRange(range: Range): void {
    const match = this.matchOf(range);
    if (match) this.ranges = this.ranges.filter(stored => stored !== match);
  }

  toggleTextRange(range: Range, isSelected = !this.containsTextRange(range)): void {
    if (isSelected) this.addTextRange(range);
    else this.removeTextRange(range);
  }

  containsTextRange(range: Range): boolean {
    return this.matchOf(range) !== undefined;
  }

  isEmpty(): boolean {
    return this.ranges.length === 0;
  }

  isInvoking(): boolean {
    return this.invoking;
  }

  /** Whether a selection change is of a visit, not of a press or key that came right after it. */
  isOwnChange(): boolean {
    return this.invoking && equal(this.editor.getRange(), this.before);
  }

  isVisiting(): boolean {
    return this.visited !== null;
  }

  isFirstInvokedRange(): boolean {
    return this.at === 0;
  }

  isLastInvokedRange(): boolean {
    return this.at >= this.ranges.length - 1;
  }

  /**
   * What a command works on that does all of them when it runs on the first: the selection, or whole cells. It isn't
   * run on the others, for each of which the browser would lay the table out anew.
   */
  takeAll(): Range[] {
    if (!this.isVisiting()) return [this.editor.getRange() ?? []].flat();
    this.areTaken = true;
    return this.ranges.map(fillContainer);
  }

  /** Many at once, none of which lies within another. */
  setTextRanges(ranges: Range[]): void {
    this.ranges = ranges;
  }

  clear(): void {
    const { cellSelection } = this;
    this.ranges = [];
    this.cellSelection = null;
    cellSelection?.end();
  }

  /** Runs the function on the selection, or on each stored range in turn. */
  invoke(mode: Mode, run: () => unknown): boolean {
    try {
      if (mode === Mode.NONE || this.isEmpty()) return Boolean(run());
      return this.visit(mode, run);
    } catch (error) {
      log.severe(error);
      return false;
    }
  }

  private visit(mode: Mode, run: () => unknown): boolean {
    const before = this.editor.getRange()?.cloneRange();
    let result = false;
    this.invoking = true;
    try {
      for (const [at, range] of [...this.ranges].entries()) {
        this.at = at;
        this.visited = fillContainer(range);
        // Commands ask the browser for the format of the first. For each that it selects it lays out the note.
        if (!at) selectRange(range);
        result = Boolean(run()) || result;
        if (this.areTaken || (result && mode === Mode.FIRST)) break;
      }
    } finally {
      if (before) selectRange(before);
      this.before = before;
      this.at = -1;
      this.visited = null;
      this.areTaken = false;
      // The selection changes of the visit arrive later, and concern nobody.
      setTimeout(() => {
        this.invoking = false;
      });
    }
    return result;
  }

  /** The first stored range that lies within the given one. */
  private matchOf(range: Range): Range | undefined {
    try {
      return this.ranges.find(
        stored =>
          range.compareBoundaryPoints(Range.START_TO_START, stored) <= 0 &&
          range.compareBoundaryPoints(Range.END_TO_END, stored) >= 0,
      );
    } catch (error) {
      this.clear();
      log.warning(error);
    }
  }
}
