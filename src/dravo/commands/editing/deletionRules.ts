import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import {
  contentSelector,
  isEmpty,
  isEmptyContent,
  isSeeminglyEmpty,
  zeroWidthSpace,
} from '../../base/dom/emptiness';
import { keepLayout } from '../../base/dom/mendBlanks';
import { isBr, isCodeBlock, isHr, isInlineObject, isTextNode, matches } from '../../base/dom/nodeKinds';
import { closest, endContent, getNodeLeaves, getNodeLength, startContent } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { outdentSelection } from '../../base/lists/editLists';
import { deleteShouldOutdentListItem, itemFor } from '../../base/lists/listQueries';
import {
  createParagraph,
  hasVisibleContent,
  nextParagraph,
  paragraphFor,
  prevParagraph,
} from '../../base/paragraphs/paragraph';
import { covers } from '../../base/range/covers';
import { fromInfo, selectNodeContents, selectRange } from '../../base/range/rangePoints';
import { blockBeside, isBesideRule } from '../../base/structure/besideRules';
import { deleteAcrossLines, isLine, plainContent, removeBlock } from '../../base/structure/deleteAcrossLines';
import { deleteAtSectionEdge } from '../../base/structure/sectionEdges';
import { CELL_HTML } from '../../base/structure/tableDefs';

/** What one deletion looks at: the selection, and the end of it from which it deletes. */
export interface Deletion {
  editor: Editor;
  range: Range;
  node: Node;
  offset: number;
  forward: boolean;
}

const isMedia = (node: Node | null) => matches(node, 'vq-media, .vq-media, .vq-crypt, .tasklist');

/** What of the caret's paragraph lies on the side to which the deletion goes. */
function restOf(paragraph: HTMLElement, { node, offset, forward }: Deletion): Range {
  const rest = document.createRange();
  rest.selectNodeContents(paragraph);
  if (forward) rest.setStart(node, offset);
  else rest.setEnd(node, offset);
  return rest;
}

/** The caret's paragraph, when the caret stands at that edge of it to which the deletion goes. */
function paragraphAtEdge(deletion: Deletion): HTMLElement | null {
  const { range, node, forward } = deletion;
  const paragraph = range.collapsed ? paragraphFor(node) : null;
  if (!paragraph?.contains(node)) return null;
  const between = restOf(paragraph, deletion).cloneContents();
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

/** A rule goes alone: the lines around it stay as they are. */
function removeRule(deletion: Deletion): boolean {
  const { editor, range, node, offset, forward } = deletion;
  const isInGap = isBesideRule(range);
  const line = isInGap ? null : paragraphAtEdge(deletion);
  if (!isInGap && !isLine(line)) return false;
  const beside = line
    ? blockBeside(line, forward ? line.childNodes.length : 0, forward)
    : blockBeside(node, offset, forward);
  if (!isHr(beside)) {
    if (isInGap && isLine(beside)) editor.selection.selectContent(beside, forward);
    return isInGap;
  }
  // The first line of an item, a quote or code leaves that first.
  if (!forward && closest(node, 'li, blockquote, .vq-code')?.contains(beside) === false) return false;
  if (line) removeBlock(beside);
  else {
    const paragraph = createParagraph();
    beside.replaceWith(paragraph);
    editor.selection.selectStart(paragraph);
  }
  return true;
}

/** After a code block a line joins its last one, as plain text. */
function joinCode({ editor, range, node, offset, forward }: Deletion): boolean {
  const paragraph = range.collapsed && !forward && offset === 0 ? paragraphFor(node) : null;
  if (!paragraph || startContent(paragraph) !== startContent(node)) return false;
  const line = prevParagraph(paragraph);
  const block = closest(line, '.vq-code');
  const around = 'li, td, th, .vq-code';
  if (!line || !block || closest(block.parentElement, around) !== closest(paragraph.parentElement, around))
    return false;
  editor.selection.selectEnd(line);
  // A picture can't stand in code: the caret goes there alone.
  if (paragraph.querySelector(contentSelector)) return true;
  const content = plainContent(paragraph);
  if (content.length) {
    if (isBr(line.lastChild)) line.lastChild.remove();
    line.append(...content);
    editor.selection.selectStart(content[0]);
  }
  removeBlock(paragraph);
  return true;
}

/** The first line of a code block leaves it, as a paragraph. */
function leaveCode({ editor, range, node, offset, forward }: Deletion): boolean {
  const block = closest(node, '.vq-code');
  if (!range.collapsed || !isCodeBlock(block) || (forward && !isEmpty(block))) return false;
  const line = block.firstElementChild;
  if (
    !line ||
    !(isEmpty(block) || (offset === 0 && line.contains(node) && startContent(line) === startContent(node)))
  )
    return false;
  const paragraph = createParagraph();
  keepLayout(line);
  if (line.textContent) paragraph.replaceChildren(...plainContent(line));
  line.remove();
  block.before(paragraph);
  editor.selection.selectStart(paragraph);
  if (!block.firstChild) block.remove();
  return true;
}

/** A cell keeps a line. */
function emptyCells({ editor, range, node, offset, forward }: Deletion): boolean {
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
  editor.selection.selectStart(cell);
  return true;
}

/** At a table's edge the first press selects it. */
function selectTable({ range, node, offset, forward }: Deletion): boolean {
  if (!range.collapsed || closest(node, 'table')) return false;
  const paragraph = paragraphFor(node);
  // In an empty line WebKit would take the last break, which keeps it open.
  const end = getNodeLength(node) - (isBr(node.lastChild) ? 1 : 0);
  const isAtEdge = forward ? offset >= end : offset === 0;
  if (!paragraph || !isAtEdge || (!forward && itemFor(node))) return false;
  const edge = forward ? endContent(paragraph) : startContent(paragraph);
  if (!node.contains(edge)) return false;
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

function outdent({ editor, range, forward }: Deletion): boolean {
  return !forward && deleteShouldOutdentListItem(range) && outdentSelection(editor);
}

/** The first line of a quote leaves it. */
function leaveQuote({ editor, range, node, offset, forward }: Deletion): boolean {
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
  editor.selection.selectStart(line);
  return true;
}

/** A list of tasks shares its line with no text: the first press selects it. */
function selectTaskList(deletion: Deletion): boolean {
  const line = lineBeyond(deletion);
  const list = line && (deletion.forward ? startContent(line) : endContent(line));
  if (!matches(list, '.tasklist')) return false;
  const whole = document.createRange();
  whole.selectNode(list);
  selectRange(whole);
  return true;
}

/** The first press selects a picture or a file, the second deletes it. */
function deleteMedia({ range, node, offset, forward }: Deletion): boolean {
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

function keepLastLine({ editor: { field, config } }: Deletion): boolean {
  return field.childElementCount < 2 && field.innerHTML === config.defaults.html;
}

function removeEmptyLine(deletion: Deletion): boolean {
  const { editor, range, node, forward } = deletion;
  const paragraph = paragraphFor(node);
  if (!range.collapsed || !paragraph || hasVisibleContent(paragraph)) return false;
  // Blanks that one has written there go one by one, and the caret stays in their line.
  if (paragraph.contains(node) && String(restOf(paragraph, deletion)).replaceAll(zeroWidthSpace, ''))
    return false;
  if (paragraph.matches('li, ul, ol, td, th') || paragraph.querySelector('br ~ br')) return false;
  const beside = forward ? nextParagraph(paragraph) : prevParagraph(paragraph);
  if (!beside || closest(beside, 'td, th') !== closest(paragraph, 'td, th')) return false;
  const leaf = forward ? startContent(beside) : endContent(beside);
  removeBlock(paragraph);
  if (isTextNode(leaf)) selectRange(fromInfo({ container: leaf, offset: forward ? 0 : leaf.length }));
  else if (forward) editor.selection.selectStart(beside);
  else editor.selection.selectEnd(beside);
  return true;
}

/** What is selected goes, or the break between two lines. The browser would keep the page's looks as the text's own. */
function joinLines(deletion: Deletion): boolean {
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

/** Tables that are selected as wholes go, and what else is selected with them. */
function removeTables({ editor, range }: Deletion): boolean {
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
  if (!rest.collapsed && !deleteAtSectionEdge(editor, false) && !deleteAcrossLines(rest))
    runBrowserCommand('delete');
  return true;
}

/**
 * The places where the browser's own deletion would break something: cells, tables, code, lists, rules and pictures.
 * The first that applies has done all that was to do.
 */
export const deletionRules: ((deletion: Deletion) => boolean)[] = [
  removeTables,
  ({ editor, forward }) => deleteAtSectionEdge(editor, forward),
  removeRule,
  joinCode,
  leaveCode,
  emptyCells,
  selectTable,
  outdent,
  leaveQuote,
  selectTaskList,
  deleteMedia,
  keepLastLine,
  removeEmptyLine,
  joinLines,
];
