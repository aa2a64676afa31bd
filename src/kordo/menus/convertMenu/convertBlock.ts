import { closeHistory } from 'prosemirror-history';
import { Fragment, type Node, type Schema } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { codeOf, holdsMoreThanText, linesOf, textBetween } from '../../base/blocks/blockLines';
import { asUndoStep } from '../../base/commands/undoSteps';
import { isLineHeightMark } from '../../base/document/lineHeightMarks';
import { flattenLi } from '../../base/lists/listItems';
import { isListKind } from '../../base/lists/lists';
import { hasRole } from '../../base/schema/nodeRoles';
import { isConvertible, isHeading, isTarget } from './convertible';

const canConvert = (sourceType: string, target: string): boolean =>
  isConvertible(sourceType) && isTarget(target);

/** A heading has no line height. */
const withoutLineHeight = (line: Fragment) =>
  line.content.map(piece => piece.mark(piece.marks.filter(mark => !isLineHeightMark(mark))));

/** The block's text, a fragment for each paragraph or line of code. */
function linesIn(doc: Node, from: number, to: number): Fragment[] {
  const lines = textBetween(doc, from, to).flatMap(({ block, content }) =>
    block.type.name === 'codeblock' ? linesOf(content) : [content],
  );
  return lines.length ? lines : [Fragment.empty];
}

/** The item's own sign takes the place of the box that its line began with. */
function itemOf(line: Fragment, target: string, schema: Schema): Node {
  const first = line.firstChild;
  const box = target !== 'ol' && first?.type.name === 'todo' ? first : null;
  const checked = target === 'todolist' ? !!box?.attrs.checked : null;
  return schema.nodes.li.create({ checked }, schema.nodes.p.create(null, line.cut(box?.nodeSize ?? 0)));
}

function blocksOf(lines: readonly Fragment[], target: string, source: Node): Node[] {
  const { schema } = source.type;
  if (target === 'codeblock') {
    const code = codeOf(lines, schema, ({ type }) => type.name !== 'comment' && type.name !== 'abbr');
    return [schema.nodes.codeblock.create(null, code)];
  }
  if (isHeading(target)) {
    // A heading that gets another level stays the one that it is.
    const attrs = { ...(source.type.name === 'h' && source.attrs), level: Number(target[1]) };
    return lines.map(line => schema.nodes.h.create(attrs, withoutLineHeight(line)));
  }
  if (isListKind(target)) {
    const items = lines.map(line => itemOf(line, target, schema));
    return [schema.nodes[target].create(null, items)];
  }
  const paragraphs = lines.map(line => schema.nodes.p.create(null, line));
  return target === 'p' ? paragraphs : [schema.nodes[target].create(null, paragraphs)];
}

/** Lifts list items out of their lists; what stands there then is replaced. */
function leaveLists(tr: Transaction, node: Node, pos: number): void {
  const items: number[] = node.type.name === 'li' ? [pos] : [];
  if (!items.length) {
    node.descendants((child, offset) => {
      if (child.type.name === 'li') items.push(pos + 1 + offset);
      return child.type.name !== 'li';
    });
  }
  for (const item of items.reverse()) flattenLi(tr, tr.doc.resolve(tr.mapping.map(item)));
}

interface Place {
  line: number;
  offset: number;
}

/** Which line of a block a position inside it is on. */
function placeIn(node: Node, inside: number): Place {
  if (node.type.name === 'codeblock') {
    const before = node.textBetween(0, inside, undefined, '\ufffc').split('\n');
    return { line: before.length - 1, offset: before[before.length - 1].length };
  }
  if (node.isTextblock) return { line: 0, offset: inside };
  let place: Place = { line: 0, offset: 0 };
  let line = 0;
  node.descendants((block, pos) => {
    if (!block.isTextblock) return true;
    if (pos < inside) place = { line, offset: Math.min(inside - pos - 1, block.content.size) };
    line++;
    return false;
  });
  return place;
}

/** Where that place is among the blocks that now hold the lines. */
function placeAmong(doc: Node, start: number, end: number, { line, offset }: Place): number {
  let found = start;
  let rest = line;
  doc.nodesBetween(start, end, (block, pos) => {
    if (!block.isTextblock || pos < start) return !block.isTextblock;
    const lines = block.type.name === 'codeblock' ? block.textContent.split('\n') : [''];
    const before = lines.slice(0, rest).reduce((size, text) => size + text.length + 1, 0);
    if (rest >= 0 && rest < lines.length) found = pos + 1 + before + offset;
    rest -= lines.length;
    return false;
  });
  return found;
}

/** Turns a block into another kind, and answers where it then stands. */
export function convertBlock(
  view: EditorView,
  node: Node,
  sourceType: string,
  pos: number,
  target: string,
  keepsSelection = true,
): { start: number; end: number } {
  const { tr, doc, selection } = view.state;
  const unchanged = { start: pos, end: pos + node.nodeSize };
  if (!canConvert(sourceType, target) || holdsMoreThanText(doc, pos, unchanged.end, target === 'codeblock'))
    return unchanged;
  // Made anew, code would lose its name, language and comments, and a callout its colour.
  if (sourceType === target && hasRole(node, 'box', 'code')) return unchanged;
  const lines = linesIn(doc, pos, unchanged.end);
  const blocks = blocksOf(lines, target, node);
  const $pos = tr.doc.resolve(pos);
  if (node.type.name === 'li' || isListKind(node.type.name)) leaveLists(tr, node, pos);
  else if (!$pos.parent.canReplaceWith($pos.index(), $pos.index() + 1, blocks[0].type)) return unchanged;
  let $start = tr.doc.resolve(tr.mapping.map(pos, -1));
  // The items above stay in their list, which ends here now.
  while ($start.depth && !$start.nodeAfter) $start = tr.doc.resolve($start.after());
  const start = $start.pos;
  const oldEnd = tr.mapping.map(pos + node.nodeSize, 1);
  tr.replaceWith(start, oldEnd, blocks).setMeta('convertBlock', true);
  const end = start + blocks.reduce((size, block) => size + block.nodeSize, 0);
  if (!keepsSelection) {
    tr.setSelection(TextSelection.between(tr.doc.resolve(start), tr.doc.resolve(end)));
    closeHistory(tr);
  } else if (!(selection instanceof NodeSelection)) {
    const moved = (at: number) =>
      at <= pos || at >= pos + node.nodeSize
        ? tr.mapping.map(at)
        : placeAmong(tr.doc, start, end, placeIn(node, at - pos - 1));
    const [$anchor, $head] = [selection.anchor, selection.head].map(at => tr.doc.resolve(moved(at)));
    // Of selected cells only the text of one would stay selected, and the next letter would replace it.
    const areCells = selection instanceof CellSelection;
    tr.setSelection(areCells ? Selection.near($head, -1) : TextSelection.between($anchor, $head));
  }
  view.dispatch(asUndoStep(tr));
  if (target !== 'codeblock') view.focus();
  view.someProp('onBlockConvertDone', done => done(view, { targetNodeTypeName: target, start }));
  return { start, end };
}
