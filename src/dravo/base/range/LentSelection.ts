import { isVqtable } from '../dom/nodeKinds';
import type { Editor } from '../editor/Editor';
import { normalize, truncateTrailingOpenTag } from './normalize';
import { equal, selectRange } from './rangePoints';

/** A blank may open what is selected. Where it writes instead, the input that follows tells so. */
const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
  !(ctrlKey || metaKey || altKey) && (key === 'Enter' || ([...key].length === 1 && key !== ' '));

/** Not what a keyboard corrects, nor what is pasted or dropped: that makes its own room. */
const isWriting = ({ inputType }: InputEvent) => /^insert(?!From|Replacement)/.test(inputType);

function placeBelow(block: Element): Range {
  const place = document.createRange();
  place.setStartAfter(block);
  return normalize(place);
}

/**
 * After a command, a drag, a closed panel or a press elsewhere something stays selected, which only shows where one was.
 * Nobody means to replace it: what comes next goes behind it, or behind the text of the cell.
 */
export class LentSelection {
  /** The browser's range, or those of the selected cells. */
  private lent: Range | readonly Range[] | null = null;
  /** Where one was, if a key has only selected what the next such key deletes. */
  place: Range | null = null;

  constructor(private readonly editor: Editor) {}

  listen(): void {
    const { editor } = this;
    const { field } = editor;
    // Before all plugins: some write the text themselves, or delete what is selected.
    editor.listen(
      document,
      'keydown',
      event => {
        // That puts a line in the place of the table.
        if (event.key === 'Enter' && this.place && isVqtable(editor.getRange()?.startContainer)) return;
        if (writes(event) && field.contains(event.target as Node)) this.giveBack();
      },
      true,
    );
    editor.listen(field, 'compositionstart', () => this.giveBack(), true);
    editor.listen(
      document,
      'beforeinput',
      (event: InputEvent) => {
        if (!field.contains(event.target as Node)) return;
        if (isWriting(event)) this.giveBack();
        // WebKit deletes before it tells that a word begins.
        else if (event.inputType === 'deleteByComposition' && this.giveBack()) event.preventDefault();
      },
      true,
    );
    editor.listen(document, 'selectionchange', () => {
      const isInNote = field.contains(editor.getRange()?.startContainer ?? null);
      if (isInNote && !this.isLent) this.end();
    });
    // Who selects the same text anew means to replace it.
    editor.listen(document, 'selectstart', ({ target }) => {
      if (field.contains(target as Node)) this.end();
    });
    // Who gives what is still selected another look doesn't mean to replace it either.
    const texts: string[] = [];
    editor.on('beforeexeccommand', ({ command }) => {
      if (command === 'selectall') this.end();
      texts.push(this.isLent ? String(editor.getRange()) : '');
    });
    editor.on('afterexeccommand', () => {
      const text = texts.pop();
      if (text && text === String(editor.getRange())) this.lend();
    });
    // A picture that was resized, or that an undo has brought back, as it does tables.
    editor.on('change', ({ isByOthers }) => {
      if (isByOthers || !editor.multirange.isEmpty()) return;
      const range = editor.getRange();
      const table = range?.startContainer;
      if (!this.isLent && isVqtable(table) && table === range?.endContainer) this.lend(placeBelow(table));
      else if (!String(range)) this.lend();
    });
    // On a check box, or a phone's file, a press leaves selected what was; with Shift it selects up to there.
    editor.listen(
      field,
      'click',
      ({ target, shiftKey }) => {
        const isElsewhere = editor.getRange()?.intersectsNode(target as Node) === false;
        if (isElsewhere && !shiftKey && editor.multirange.isEmpty()) this.lend();
      },
      true,
    );
  }

  lend(place = this.isLent ? this.place : null): void {
    this.place = place;
    const { multirange } = this.editor;
    const range = this.editor.getRange();
    if (!multirange.isEmpty()) this.lent = multirange.getTextRanges();
    else this.lent = range?.collapsed === false ? range.cloneRange() : null;
  }

  get isLent(): boolean {
    const { lent, editor } = this;
    const { multirange } = editor;
    return lent instanceof Range
      ? multirange.isEmpty() && equal(lent, editor.getRange())
      : lent !== null && lent === multirange.getTextRanges();
  }

  end(): void {
    this.lent = null;
    this.place = null;
  }

  /** Held down, the key that has only selected something would delete it. */
  staysFor({ repeat }: KeyboardEvent): boolean {
    return repeat && this.place !== null && this.isLent;
  }

  /** The caret goes to where the next text belongs. False: what is selected is to be replaced. */
  giveBack(): boolean {
    if (!this.isLent) return false;
    const { place } = this;
    this.end();
    const { multirange, selection } = this.editor;
    const cell = multirange.cellSelection?.getWrittenCell();
    multirange.clear();
    if (place) selectRange(place);
    else if (cell) selection.selectEnd(cell);
    else {
      const behind = truncateTrailingOpenTag(this.editor.getRange()!);
      behind.collapse(false);
      // Behind the break of an empty line the browser writes nothing.
      selectRange(normalize(behind));
    }
    return true;
  }
}
