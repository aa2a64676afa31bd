/*
 * Replaces a block by another kind in one transaction. The text is first taken apart into lines,
 * new blocks are built from these, list items are lifted out of their lists, and what then stands
 * in the old place is replaced. Because lifting changes the document, the original positions are
 * mapped before the replacement. Finally the selection is either kept near its old place or set
 * over the new blocks.
 */
import { closeHistory } from 'prosemirror-history';
import { Fragment, type Mark, type Node, type Schema } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { asUndoStep } from '../../../base/commands/undoSteps';
import { flattenLi } from '../../../base/lists/listItemHelpers';

const isHeading = (type: string) => /^h[1-6]$/.test(type);

/** A comment belongs to its text, a line height to its paragraph: neither goes along into another block. */
const keptMarks = (marks: readonly Mark[]) =>
  marks.filter(({ type }) => type.name !== 'comment' && type.name !== 'abbr');

const marked = (line: Fragment) => line.content.map(piece => piece.mark(keptMarks(piece.marks)));

/** The block's text, a fragment for each line or paragraph. */
function linesOf(node: Node): Fragment[] {
  const { schema } = node.type;
  if (node.type.name === 'codeblock') {
    // A text node can't be empty, so a blank line becomes an empty fragment: 'a\n\nb' gives three
    // lines, the middle one empty.
    return node.textContent
      .split('\n')
      .map(line => (line ? Fragment.from(schema.text(line)) : Fragment.empty));
  }
  if (node.isTextblock) return [node.content];
  const lines: Fragment[] = [];
  node.descendants(block => {
    if (block.isTextblock) lines.push(block.content);
    return !block.isTextblock;
  });
  // Without a text block inside there is still one empty line, so the conversion has something to
  // build from.
  return lines.length ? lines : [Fragment.empty];
}

function codeBlock(lines: readonly Fragment[], schema: Schema): Node {
  const pieces = lines.flatMap((line, index) => {
    // Code holds text alone, so other inline nodes are dropped here.
    const texts = marked(line).filter(piece => piece.isText);
    return index ? [schema.text('\n'), ...texts] : texts;
  });
  return schema.nodes.codeblock.create(null, Fragment.fromArray(pieces));
}

function blocksOf(lines: readonly Fragment[], target: string, schema: Schema): Node[] {
  if (target === 'codeblock') return [codeBlock(lines, schema)];
  if (isHeading(target)) {
    // The level is the digit of the name: 'h2' gives 2. A block of several lines becomes as many
    // headings.
    return lines.map(line => schema.nodes.h.create({ level: Number(target[1]) }, marked(line)));
  }
  const paragraphs = lines.map(line => schema.nodes.p.create(null, marked(line)));
  // Other targets wrap all paragraphs in a single block.
  return target === 'p' ? paragraphs : [schema.nodes[target].create(null, paragraphs)];
}

/** Lifts list items out of their lists; what stands there then is replaced. */
function leaveLists(tr: Transaction, node: Node, pos: number): void {
  const items: number[] = node.type.name === 'li' ? [pos] : [];
  if (!items.length) {
    node.descendants((child, offset) => {
      if (child.type.name === 'li') items.push(pos + 1 + offset);
      // Stops at the outermost items; lists nested in them are not collected separately.
      return child.type.name !== 'li';
    });
  }
  // The positions were collected before the first lift, so they are mapped through the steps made
  // since.
  for (const item of items.reverse()) flattenLi(tr, tr.doc.resolve(tr.mapping.map(item)));
}

/** Where the writer's selection goes when a block of code, or of lines, has changed its depth by `shift`. */
function keepSelection(tr: Transaction, selection: Selection, shift: number): void {
  if (selection instanceof NodeSelection) return;
  const at = (pos: number, bias: 1 | -1) =>
    Selection.near(tr.doc.resolve(Math.min(pos, tr.doc.content.size)), bias);
  // These are positions from before the change. Mapping them would push a place inside the
  // replaced block to its edge, so they are shifted by hand.
  const { from, to, empty } = selection;
  const start = at(empty ? from + shift : from, 1);
  const end = empty ? start : at(to + shift, -1);
  tr.setSelection(empty ? start : TextSelection.between(start.$from, end.$to));
}

/** Turns a block into another kind, and answers where it then stands. Lists are made by the list commands. */
export function convertBlock(
  view: EditorView,
  node: Node,
  sourceType: string,
  pos: number,
  target: string,
  keepsSelection = true,
): { start: number; end: number } {
  const { tr, schema, selection } = view.state;
  const lines = linesOf(node);
  const blocks = blocksOf(lines, target, schema);
  if (['li', 'ul', 'ol', 'todolist'].includes(node.type.name)) leaveLists(tr, node, pos);
  // The opposite biases keep content inserted at either edge within the range to be replaced.
  let start = tr.mapping.map(pos, -1);
  const oldEnd = tr.mapping.map(pos + node.nodeSize, 1);
  tr.replaceWith(start, oldEnd, blocks).setMeta('convertBlock', true);
  start = Math.min(start, tr.doc.content.size);
  // Two paragraphs with 'ab' and 'c' have sizes 4 and 3, so from 10 the end is 17.
  const end = start + blocks.reduce((size, block) => size + block.nodeSize, 0);
  if (!keepsSelection) {
    tr.setSelection(TextSelection.between(tr.doc.resolve(start), tr.doc.resolve(end)));
    closeHistory(tr);
  } else if (sourceType === 'codeblock') {
    const isText = target === 'p' || isHeading(target);
    const isQuote = target === 'callout' || target === 'blockquote';
    // A line break takes one position and a paragraph border two, so the last of three lines moves
    // by 2; the opening of a quote or callout adds one more, giving 3.
    keepSelection(tr, selection, isText ? blocks.length - 1 : isQuote ? lines.length : 0);
  } else if (!(selection instanceof NodeSelection)) keepSelection(tr, selection, 0);
  view.dispatch(asUndoStep(tr));
  if (target !== 'codeblock') view.focus();
  return { start, end };
}
