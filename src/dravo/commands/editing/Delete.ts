import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { contentSelector } from '../../base/dom/emptiness';
import { holdBlanks, showsBlanks } from '../../base/dom/mendBlanks';
import { isTextNode } from '../../base/dom/nodeKinds';
import { blockAncestor, closest, startContent } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { allChanges } from '../../base/field/ChangeHistory';
import { paragraphFor } from '../../base/paragraphs/paragraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectedTexts } from '../../base/range/nodesIn';
import { fromInfo, selectRange } from '../../base/range/rangePoints';
import { selectedCells } from '../../base/range/selected';
import { withWholeCard } from '../../base/range/withWholeCard';
import { isLine } from '../../base/structure/deleteAcrossLines';
import { CELL_HTML } from '../../base/structure/tableDefs';
import { keepTopSpace } from '../code/createCodeBlock';
import { deletionRules } from './deletionRules';

interface DeleteOptions {
  forward?: boolean;
  /** Where no rule applies, the key does its own work. */
  native?: boolean;
  /** A word that was selected by a double click takes a blank along. */
  smart?: boolean;
}

/** Also where its ends lie on either side of a link's or a format's edge. */
const holdsNothing = (range: Range): boolean =>
  range.collapsed ||
  (!String(range) &&
    blockAncestor(range.startContainer) === blockAncestor(range.endContainer) &&
    !range.cloneContents().querySelector(`br, ${contentSelector}`));

/** Blanks that don't show may part the caret from its line's edge, as in a clipped page: it stands at the edge all the same. */
function dropHiddenBlanks(editor: Editor, forward: boolean): void {
  const caret = editor.getRange();
  const line = caret?.collapsed ? paragraphFor(caret.startContainer) : null;
  if (!isLine(line)) return;
  const blanks = caret!.cloneRange();
  if (forward) blanks.setEnd(line, line.childNodes.length);
  else blanks.setStart(line, 0);
  if (!/^[ \t\r\n]+$/.test(String(blanks))) return;
  if (selectedTexts(blanks).some(({ parentElement }) => showsBlanks(parentElement!))) return;
  if (blanks.cloneContents().querySelector(`br, ${contentSelector}`)) return;
  blanks.deleteContents();
  selectRange(blanks);
}

/** Deletes, and keeps whole what the browser would break. */
export class Delete extends SingleCommand {
  static readonly WORD = 'word';
  static readonly SELECTION = 'selection';

  constructor() {
    super('Delete', 'delete');
  }

  override execCommand(_: string, value?: unknown, options?: DeleteOptions | null): boolean {
    const { forward = false, native = false, smart = false } = options ?? {};
    const editor = this.editor!;
    const command = forward ? 'forwardDelete' : 'delete';
    const box = editor.getFormField();
    if (box) {
      const isCaret = box.selectionStart === box.selectionEnd;
      return !(value === Delete.SELECTION && isCaret) && runBrowserCommand(command);
    }
    // A cut means all that is selected. Where text, or a merged cell, only stayed so, one goes on at its end; pictures
    // and rows of cells, which show no caret, go whole.
    const { length } = selectedCells(editor);
    const goesOn = length ? length === 1 : String(editor.getRange()) !== '';
    if (value !== Delete.SELECTION && goesOn && !editor.lentSelection.place) editor.lentSelection.giveBack();
    if (!editor.multirange.isEmpty()) return this.emptySelectedCells();
    const range = editor.getRange();
    if (!range?.intersectsNode(editor.field)) return false;
    if (value === Delete.SELECTION && holdsNothing(range)) {
      // To the browser that is a caret, and it would delete the letter before it.
      range.collapse(true);
      return false;
    }
    if (value === Delete.WORD) this.selectWord(forward);
    editor.dispatchBeforeChange();
    for (let count = Number.parseInt(String(value), 10) || 1; count > 0; count--) {
      // A rule ends the command: what it has only selected is for the next one to delete.
      if (this.applyRule(forward)) break;
      if (native) return false;
      // Selected anew it is no double-clicked word any more.
      const selected = editor.getRange()!;
      if (!smart) selectRange(selected);
      if (!selected.collapsed) holdBlanks(selected);
      if (!this.changes(() => runBrowserCommand(command))) break;
    }
    keepTopSpace(editor.field);
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    return true;
  }

  /** At the note's end there is nothing to delete, however often one tries. */
  private changes(run: () => void): boolean {
    const observer = new MutationObserver(() => {});
    observer.observe(this.editor!.field, allChanges);
    run();
    const { length } = observer.takeRecords();
    observer.disconnect();
    return length > 0;
  }

  /** All in one pass, wherever the browser's range is parked. They stay selected. */
  private emptySelectedCells(): true {
    const editor = this.editor!;
    editor.dispatchBeforeChange();
    for (const { commonAncestorContainer } of editor.multirange.getTextRanges()) {
      const cell = closest(commonAncestorContainer, 'td, th');
      if (cell) cell.innerHTML = CELL_HTML;
    }
    editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    return true;
  }

  /** True: a rule has done all that was to do. False: the browser may delete. */
  private applyRule(forward: boolean): boolean {
    const editor = this.editor!;
    dropHiddenBlanks(editor, forward);
    const caret = editor.getRange();
    if (!caret) return false;
    const range = caret.collapsed && !forward ? withWholeCard(caret) : caret;
    if (range !== caret) {
      // The line begins with what its card hides.
      range.setStart(startContent(range.startContainer.childNodes[range.startOffset]), 0);
      range.collapse(true);
    }
    const node = forward ? range.endContainer : range.startContainer;
    const offset = forward ? range.endOffset : range.startOffset;
    const deletion = { editor, range, node, offset, forward };
    const place = caret.collapsed ? caret.cloneRange() : null;
    const isDone = editor.caretFormat.keep(() => deletionRules.some(rule => rule(deletion)));
    // Who writes on, rather than delete what is selected now, does so where they were.
    if (place && editor.getRange()?.collapsed === false) editor.lentSelection.lend(place);
    return isDone;
  }

  /** A word goes with the blank after it. */
  private selectWord(forward: boolean): void {
    const range = this.editor!.getRange()!;
    const { startContainer: node, startOffset: at } = range;
    if (!range.collapsed || !isTextNode(node) || at === 0) return;
    for (const { index, 0: word } of node.data.matchAll(/[^ ]* |[^ ]+$/g)) {
      const end = index + word.length;
      const isMatch = forward ? at >= index - 1 && at < end : at > index && at <= end;
      if (!isMatch) continue;
      selectRange(fromInfo({ container: node, offset: index }, { container: node, offset: end }));
      return;
    }
  }
}
