import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import {
  contentSelector,
  isEmpty,
  isEmptyContent,
  isSeeminglyEmpty,
  zeroWidthSpace,
} from '../../base/dom/emptiness';
import { isBr, isCodeBlock, isHr, isInlineObject, isTextNode, matches } from '../../base/dom/nodeKinds';
import { closest, endContent, getNodeLeaves, getNodeLength, startContent } from '../../base/dom/walkNodes';
import { outdentSelection } from '../../base/lists/editLists';
import { deleteShouldOutdentListItem, itemFor } from '../../base/lists/listQueries';
import {
  createParagraph,
  hasVisibleContent,
  nextParagraph,
  paragraphFor,
  prevParagraph,
} from '../../base/paragraphs/paragraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { covers } from '../../base/range/covers';
import { fromInfo, selectNodeContents, selectRange } from '../../base/range/rangePoints';
import { blockBeside, isBesideRule } from '../../base/structure/besideRules';
import { deleteAcrossLines, isLine, removeBlock } from '../../base/structure/deleteAcrossLines';
import { deleteAtSectionEdge } from '../../base/structure/sectionEdges';
import { CELL_HTML } from '../../base/structure/tableDefs';

interface DeleteOptions {
  forward?: boolean;
  /** Where no rule applies, the key does its own work. */
  native?: boolean;
}

/** What one deletion looks at: the caret, as it was when the command began. */
interface Deletion {
  range: Range;
  node: Node;
  offset: number;
  forward: boolean;
}

const runNative = (forward = false) => runBrowserCommand(forward ? 'forwardDelete' : 'delete');
const isMedia = (node: Node | null) => matches(node, 'vq-media, .vq-media, .vq-crypt, .tasklist');

/** The caret's paragraph, when the caret stands at that edge of it to which the deletion goes. */
function paragraphAtEdge({ range, node, offset, forward }: Deletion): HTMLElement | null {
  const paragraph = range.collapsed ? paragraphFor(node) : null;
  if (!paragraph?.contains(node)) return null;
  const rest = document.createRange();
  rest.selectNodeContents(paragraph);
  if (forward) rest.setStart(node, offset);
  else rest.setEnd(node, offset);
  const between = rest.cloneContents();
  // The last break only keeps its line open.
  if (forward && isBr(endContent(between))) (endContent(between) as ChildNode).remove();
  return between.textContent || between.querySelector(`br, img, ${contentSelector}`) ? null : paragraph;
}

/** The line that the deletion reaches into, when the caret stands at the edge of one with content. */
function lineBeyond(deletion: Deletion): HTMLElement | null {
  const paragraph = paragraphAtEdge(deletion);
  if (!paragraph || !hasVisibleContent(paragraph)) return null;
  const line = deletion.forward ? nextParagraph(paragraph) : prevParagraph(paragraph);
  return line && closest(line, 'td, th') === closest(paragraph, 'td, th') ? line : null;
}

/** Deletes, and keeps whole what the browser would break: cells, tables, code, lists and pictures. */
export class Delete extends SingleCommand {
  static readonly WORD = 'word';
  static readonly SELECTION = 'selection';

  constructor() {
    super('Delete', 'delete');
  }

  override execCommand(_: string, value?: unknown, options?: DeleteOptions | null): boolean {
    const { forward = false, native = false } = options ?? {};
    const editor = this.editor!;
    if (editor.getFormField()) return runNative(forward);
    if (!editor.multirange.isEmpty()) return this.emptySelectedCells();
    const range = editor.getRange();
    if (!range?.intersectsNode(editor.field) || (value === Delete.SELECTION && range.collapsed)) return false;
    const wasCaret = range.collapsed;
    if (value === Delete.WORD) this.selectWord(forward);
    editor.dispatchBeforeChange();
    for (let count = Number.parseInt(String(value), 10) || 1; count > 0; count--) {
      // A rule ends the command: what it has only selected is for the next one to delete.
      if (this.applyRule(forward)) break;
      if (native) return false;
      runNative(forward);
    }
    const isOnlySelected = wasCaret && editor.getRange()?.collapsed === false;
    if (!isOnlySelected) editor.dispatchChange();
    editor.dispatchSelectionChangeEvent();
    return true;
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
    const range = this.editor!.getRange();
    if (!range) return false;
    if (this.removeTables(range) || deleteAtSectionEdge(this.editor!, forward)) return true;
    const node = forward ? range.endContainer : range.startContainer;
    const deletion = { range, node, offset: forward ? range.endOffset : range.startOffset, forward };
    const rules = [
      this.removeRule,
      this.joinCode,
      this.leaveCode,
      this.emptyCells,
      this.selectTable,
      this.outdent,
    ];
    const general = [
      this.leaveQuote,
      this.selectTaskList,
      this.deleteMedia,
      this.keepLastLine,
      this.removeEmptyLine,
      this.joinLines,
    ];
    return [...rules, ...general].some(rule => rule.call(this, deletion));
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

  /** A rule goes alone: the lines around it stay as they are. */
  private removeRule(deletion: Deletion): boolean {
    const { range, node, offset, forward } = deletion;
    const isInGap = isBesideRule(range);
    const line = isInGap ? null : paragraphAtEdge(deletion);
    if (!isInGap && !isLine(line)) return false;
    const beside = line
      ? blockBeside(line, forward ? line.childNodes.length : 0, forward)
      : blockBeside(node, offset, forward);
    if (!isHr(beside)) {
      if (isInGap && isLine(beside)) this.editor!.selectContent(beside, forward);
      return isInGap;
    }
    // The first line of an item, a quote or code leaves that first.
    if (!forward && closest(node, 'li, blockquote, .vq-code')?.contains(beside) === false) return false;
    if (line) removeBlock(beside);
    else {
      const paragraph = createParagraph();
      beside.replaceWith(paragraph);
      this.editor!.selectStart(paragraph);
    }
    return true;
  }

  /** What is selected goes, or the break between two lines. The browser would keep the page's looks as the text's own. */
  private joinLines(deletion: Deletion): boolean {
    const { range, forward } = deletion;
    if (!range.collapsed) return deleteAcrossLines(range);
    const line = paragraphAtEdge(deletion);
    const beside = isLine(line) && blockBeside(line, forward ? line.childNodes.length : 0, forward);
    if (!beside || !isLine(beside)) return false;
    const [upper, lower] = forward ? [line, beside] : [beside, line];
    const end = endContent(upper);
    const between = fromInfo({ container: end, offset: getNodeLength(end) }, { container: lower, offset: 0 });
    if (isBr(end)) between.setStartBefore(end);
    else if (isInlineObject(end)) between.setStartAfter(end);
    return deleteAcrossLines(between);
  }

  /** After a code block a line joins its last one, as plain text. */
  private joinCode({ range, node, offset, forward }: Deletion): boolean {
    const paragraph = range.collapsed && !forward && offset === 0 ? paragraphFor(node) : null;
    if (!paragraph || startContent(paragraph) !== startContent(node)) return false;
    const line = prevParagraph(paragraph);
    const block = closest(line, '.vq-code');
    const around = 'li, td, th, .vq-code';
    if (!line || !block || closest(block.parentElement, around) !== closest(paragraph.parentElement, around))
      return false;
    this.editor!.selectEnd(line);
    // A picture can't stand in code: the caret goes there alone.
    if (paragraph.querySelector(contentSelector)) return true;
    const text = document.createTextNode(paragraph.textContent ?? '');
    if (text.length) {
      if (isBr(line.lastChild)) line.lastChild.remove();
      line.append(text);
      selectRange(fromInfo({ container: text, offset: 0 }));
    }
    removeBlock(paragraph);
    return true;
  }

  /** The first line of a code block leaves it, as a paragraph. */
  private leaveCode({ range, node, offset, forward }: Deletion): boolean {
    const block = closest(node, '.vq-code');
    if (!range.collapsed || !isCodeBlock(block) || (forward && !isEmpty(block))) return false;
    const line = block.firstElementChild;
    if (
      !line ||
      !(isEmpty(block) || (offset === 0 && line.contains(node) && startContent(line) === startContent(node)))
    )
      return false;
    const paragraph = createParagraph();
    if (line.textContent) paragraph.textContent = line.textContent;
    line.remove();
    block.before(paragraph);
    this.editor!.selectStart(paragraph);
    if (!block.firstChild) block.remove();
    return true;
  }

  /** A list of tasks shares its line with no text: the first press selects it. */
  private selectTaskList(deletion: Deletion): boolean {
    const line = lineBeyond(deletion);
    const list = line && (deletion.forward ? startContent(line) : endContent(line));
    if (!matches(list, '.tasklist')) return false;
    const whole = document.createRange();
    whole.selectNode(list);
    selectRange(whole);
    return true;
  }

  /** A cell keeps a line. */
  private emptyCells({ range, node, offset, forward }: Deletion): boolean {
    const editor = this.editor!;
    const cell = closest(node, 'td, th');
    if (!cell || !(cell.contains(range.startContainer) && cell.contains(range.endContainer))) return false;
    const leaves = getNodeLeaves(cell).filter(leaf => !isBr(leaf));
    const [only] = leaves;
    const isLastCharacter =
      leaves.length === 1 &&
      isTextNode(only) &&
      only.length === 1 &&
      only === node &&
      offset === (forward ? 0 : 1);
    const isAll =
      !range.collapsed &&
      leaves.every(
        leaf => range.comparePoint(leaf, 0) === 0 && range.comparePoint(leaf, getNodeLength(leaf)) === 0,
      );
    if (!isEmptyContent(cell) && !(range.collapsed ? isLastCharacter : isAll)) return false;
    cell.innerHTML = CELL_HTML;
    editor.selectStart(cell);
    return true;
  }

  /** At a table's edge the first press selects it. */
  private selectTable({ range, node, offset, forward }: Deletion): boolean {
    if (!range.collapsed || closest(node, 'table')) return false;
    const paragraph = paragraphFor(node);
    const isAtEdge = forward ? offset === getNodeLength(node) : offset === 0;
    if (!paragraph || !isAtEdge || (!forward && itemFor(node))) return false;
    const edge = forward ? endContent(paragraph) : startContent(paragraph);
    if (!(edge === node || edge.parentNode === node)) return false;
    const sibling = forward ? paragraph.nextSibling : paragraph.previousSibling;
    // A drawing holds nothing that could be selected first.
    if (matches(sibling, 'magic-drawing')) {
      sibling.remove();
      return true;
    }
    const beside = forward ? nextParagraph(paragraph) : prevParagraph(paragraph);
    const table = closest(beside, 'vq-table') ?? closest(beside, 'table');
    if (!table) return false;
    table.classList.add('selected');
    selectNodeContents(table);
    return true;
  }

  private removeTables(range: Range): boolean {
    if (range.collapsed) return false;
    const [first, last] = [range.startContainer, range.endContainer].map(node => {
      const table = closest(node, 'vq-table.selected, table.selected');
      // The mark of an earlier selection must not take a table away.
      return table && covers(range, table) ? table : null;
    });
    for (const node of [range.startContainer, range.endContainer])
      closest(node, 'vq-table.selected, table.selected')?.classList.remove('selected');
    if (!first && !last) return false;
    const rest = range.cloneRange();
    for (const table of new Set([first, last])) {
      if (!table) continue;
      const paragraph = createParagraph();
      table.replaceWith(paragraph);
      if (table === first) rest.setStart(paragraph, 0);
      if (table === last) rest.setEnd(paragraph, 0);
    }
    // What else is selected goes too.
    selectRange(rest);
    if (!rest.collapsed && !deleteAtSectionEdge(this.editor!, false) && !deleteAcrossLines(rest)) runNative();
    return true;
  }

  private outdent({ range, forward }: Deletion): boolean {
    return !forward && deleteShouldOutdentListItem(range) && outdentSelection(this.editor!);
  }

  /** The first line of a quote leaves it. */
  private leaveQuote({ range, node, offset, forward }: Deletion): boolean {
    const quote = closest(node, 'blockquote:not(.vq-crypt)');
    if (forward || !range.collapsed || offset !== 0 || !quote || startContent(quote) !== startContent(node))
      return false;
    let line = quote.firstChild as ChildNode;
    if (!matches(line, 'div, p, h1, h2, h3, h4, h5, h6')) {
      const paragraph = document.createElement('div');
      paragraph.append(...quote.childNodes);
      line = paragraph;
    }
    quote.before(line);
    if (isSeeminglyEmpty(quote)) quote.remove();
    this.editor!.selectStart(line);
    return true;
  }

  /** The first press selects a picture or a file, the second deletes it. */
  private deleteMedia({ range, node, offset, forward }: Deletion): boolean {
    if (!range.collapsed) return false;
    const isText = isTextNode(node);
    const isAtEdge = isText && (node.data === zeroWidthSpace || offset === (forward ? node.length : 0));
    if (isText && !isAtEdge) return false;
    const media = isText
      ? forward
        ? node.nextSibling
        : node.previousSibling
      : node.childNodes[forward ? offset : offset - 1];
    if (!media || !isMedia(media)) return false;
    const whole = document.createRange();
    whole.selectNode(media);
    selectRange(whole);
    return true;
  }

  private keepLastLine(): boolean {
    const { field, config } = this.editor!;
    return field.childElementCount < 2 && field.innerHTML === config.defaults.html;
  }

  private removeEmptyLine({ range, node, forward }: Deletion): boolean {
    const paragraph = paragraphFor(node);
    if (!range.collapsed || !paragraph || hasVisibleContent(paragraph)) return false;
    if (paragraph.matches('li, ul, ol, td, th') || paragraph.querySelector('br ~ br')) return false;
    const beside = forward ? nextParagraph(paragraph) : prevParagraph(paragraph);
    if (!beside || closest(beside, 'td, th') !== closest(paragraph, 'td, th')) return false;
    const leaf = forward ? startContent(beside) : endContent(beside);
    removeBlock(paragraph);
    if (isTextNode(leaf)) selectRange(fromInfo({ container: leaf, offset: forward ? 0 : leaf.length }));
    else if (forward) this.editor!.selectStart(beside);
    else this.editor!.selectEnd(beside);
    return true;
  }
}
