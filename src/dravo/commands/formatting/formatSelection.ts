import { isTextNode } from '../../base/dom/nodeKinds';
import { closest, index } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { allInSelection } from '../../base/paragraphs/paragraph';
import { isWholeTable } from '../../base/range/covers';
import { firstSelectedElement } from '../../base/range/firstSelectedElement';
import { nodesIn, selectedTexts } from '../../base/range/nodesIn';
import { formatTexts, hasFormat, type InlineStyle, isLeaf } from '../../base/styles/formatTexts';
import { canBeMarked, cutOutTexts, markableTexts } from '../../base/styles/markTexts';
import { alignments } from './alignments';

// The browser's own commands lay the note out anew for each text, and in text that has two lines take one for the other.

/** The leaves of the selection, in order; its outermost texts are parted from what isn't selected of them. */
function cutOutLeaves(range: Range): Node[] {
  const [first] = markableTexts(range);
  const nodes = nodesIn(range);
  const texts = cutOutTexts(range);
  const selected = new Set<Node>(texts);
  return nodes
    .map(node => (node === first ? texts[0] : node))
    .filter(node => (isTextNode(node) ? selected.has(node) : isLeaf(node)));
}

const opposites: Partial<Record<keyof InlineStyle, keyof InlineStyle>> = {
  subscript: 'superscript',
  superscript: 'subscript',
};

/**
 * Whether all that is selected has the format, or at a caret what is written next. Of a long selection the browser
 * takes half a second to tell, and WebKit doesn't see raised text that has a size of its own.
 */
export function isFormatOn(
  editor: Editor,
  name: 'underline' | 'strikethrough' | 'bold' | 'italic' | 'subscript' | 'superscript',
): boolean {
  const range = editor.getRange();
  const texts = range?.collapsed === false ? selectedTexts(range) : [];
  if (texts.some(canBeMarked)) return texts.every(text => !canBeMarked(text) || hasFormat(text, name));
  return editor.caretFormat.chosen(name) ?? document.queryCommandState(name);
}

/** Gives what is selected the format, or at a caret what is written next. */
export function formatSelection<Name extends keyof InlineStyle>(
  editor: Editor,
  name: Name,
  value: InlineStyle[Name],
): void {
  const ranges = editor.multirange.takeAll();
  const [range] = ranges;
  if (!range || !editor.field.contains(range.commonAncestorContainer)) return;
  if (range.collapsed && ranges.length === 1) {
    const other = value === true && opposites[name];
    // In view mode nothing is written next.
    if (editor.inEditMode()) editor.caretFormat.choose({ ...(other && { [other]: false }), [name]: value });
    return;
  }
  editor.dispatchBeforeChange();
  const leaves = ranges.flatMap(cutOutLeaves);
  if (leaves.length) formatTexts(leaves, name, value);
  // A table that is selected as a whole stays so: from text to text it would be its cells.
  if (leaves.length && !isWholeTable(range) && !editor.multirange.isVisiting()) {
    const [first, last] = [leaves[0], leaves.at(-1)!];
    const start: [Node, number] = isTextNode(first) ? [first, 0] : [first.parentNode!, index(first)];
    const end: [Node, number] = isTextNode(last) ? [last, last.length] : [last.parentNode!, index(last) + 1];
    editor.selection.select(...start, ...end);
  }
  editor.dispatchChange();
}

/** As the commands name it, or else as the browser does. */
function alignmentAt(element: Element): string {
  const { textAlign, direction } = getComputedStyle(element);
  return textAlign === 'start' && direction === 'ltr' ? 'left' : textAlign;
}

/** How all that is selected is aligned. */
export function selectedAlignment(editor: Editor): string {
  const first = firstSelectedElement(editor.getRange());
  const expected = first && alignmentAt(first);
  const all = Object.entries(alignments);
  // Each answer costs a walk through the selection: of the four only that of the first line can be true.
  const possible = all.filter(([, alignment]) => alignment === expected);
  const found = (possible.length ? possible : all).find(([command]) => document.queryCommandState(command));
  return found ? found[1] : 'none';
}

/** The newer editor aligns a paragraph's last line by itself, which mostly is the only one. */
const lastLine = 'text-align-last';

export function alignSelection(editor: Editor, alignment: string): void {
  const isAligned = (line: HTMLElement) =>
    alignmentAt(line) === alignment && ['', alignment].includes(line.style.getPropertyValue(lastLine));
  const others = editor.multirange
    .takeAll()
    .flatMap(allInSelection)
    .filter(line => !isAligned(line) && !closest(line, '.vq-code'));
  // Only now: else the page would be laid out anew for each line.
  for (const line of others) {
    line.style.textAlign = alignment;
    line.style.removeProperty(lastLine);
  }
}
