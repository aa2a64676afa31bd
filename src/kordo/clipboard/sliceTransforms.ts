import { Fragment, type Mark, type Node, type NodeType, type Schema, Slice } from 'prosemirror-model';
import { EditorState, type Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { getLogger } from '../../common/log/loggers';
import { asParagraphs } from '../base/clipboard/asParagraphs';
import { blockText, findAncestorPos, isInGroup, unwrapSlice } from '../base/document/findNodes';
import { canWrapIn } from '../base/document/placementChecks';
import { clearPastedFormatting } from '../base/document/resetBlockFormatting';
import { shadeOf } from '../base/looks/colourConversion';
import { hasRole } from '../base/schema/nodeRoles';
import { type Column, getColumnWidths } from '../base/tables/columnWidths';
import { type HeadInfo, readHeadInfos } from '../base/tables/headInfos';
import { missingCells } from '../base/tables/missingCells';
import { isInSmartTable, isInTable } from '../base/tables/tableFinders';
import { selectedRect } from '../base/tables/tableSelection';
import { foreignContentToBlocks } from '../base/vqml/foreignContent';
import type { PasteOptions } from './pasteOptions';

type Transform = (slice: Slice, state: EditorState, options: PasteOptions) => Slice;

const closed = (content: readonly Node[] | Node) => new Slice(Fragment.from(content), 0, 0);

/** The slice with every node changed, as open as before. */
function mapNodes(slice: Slice, change: (node: Node) => Node): Slice {
  const map = (fragment: Fragment): Fragment =>
    Fragment.fromArray(
      fragment.content.map(node => change(node.childCount ? node.copy(map(node.content)) : node)),
    );
  return new Slice(map(slice.content), slice.openStart, slice.openEnd);
}

/** Text beside blocks would find no place: it gets paragraphs of its own. */
const wrapLooseText: Transform = (slice, { schema }) => {
  const nodes = slice.content.content;
  if (!nodes.some(node => node.isInline) || nodes.every(node => node.isInline)) return slice;
  const blocks: Node[] = [];
  let line: Node[] = [];
  const endLine = () => {
    if (line.length) blocks.push(schema.nodes.p.create(null, line));
    line = [];
  };
  for (const node of nodes) {
    if (node.isInline) line.push(node);
    else {
      endLine();
      blocks.push(node);
    }
  }
  endLine();
  const opened = (edge: Node, depth: number) => (edge.isInline ? 1 : depth);
  return new Slice(
    Fragment.fromArray(blocks),
    opened(nodes[0], slice.openStart),
    opened(nodes[nodes.length - 1], slice.openEnd),
  );
};

function withWholeRows(table: Node): Node {
  const missing = table.type.name === 'table' ? missingCells(table) : new Map<number, Node[]>();
  if (!missing.size) return table;
  const rows = table.children.map((row, i) => row.copy(row.content.append(Fragment.from(missing.get(i)))));
  return table.copy(Fragment.from(rows));
}

const completeRows: Transform = slice => (slice.openEnd ? slice : mapNodes(slice, withWholeRows));

/** The columns that were selected, as wide as they are in their table. */
function draggedColumns(selection: Selection, table: Node): Column[] {
  if (!(selection instanceof CellSelection)) return getColumnWidths(table);
  const { left, right } = selectedRect(selection);
  return getColumnWidths(selection.$anchorCell.node(-1)).slice(left, right);
}

/** What stands over the selected columns; nothing where their table has stored none. */
function draggedHeads(selection: Selection): HeadInfo[] {
  if (!(selection instanceof CellSelection)) return [];
  const { left, right } = selectedRect(selection);
  return readHeadInfos(selection.$anchorCell.node(-1).attrs.headInfos).slice(left, right);
}

/** Rows dragged out of a table become a table of their own. */
const rewrapDroppedRows: Transform = (slice, { schema, selection }, { drop, dragging, tableType }) => {
  const first = slice.content.firstChild;
  if (first?.type.name === 'tr' && drop) {
    if (!dragging?.tableType) return Slice.empty;
    const type = schema.nodes[dragging.tableType];
    const cols = draggedColumns(selection, type.create(null, slice.content));
    const width = `${cols.reduce((sum, col) => sum + col.width, 0)}px`;
    const heads = dragging.tableHeadInfos?.length ? dragging.tableHeadInfos : draggedHeads(selection);
    const headInfos = heads.length
      ? heads
      : cols.map((_, i) => ({ cellStyle: {}, style: {}, text: `列${i + 1}`, countType: 'count' }));
    return closed(type.create({ cols, width, headInfos }, slice.content));
  }
  const isTable = hasRole(first, 'table');
  return isTable && tableType ? new Slice(Fragment.from(first), 1, 1) : slice;
};

/** Items dragged out of their list stay items, in a list of the same type. */
const rewrapDroppedListItems: Transform = (slice, { selection }, { drop, $context = selection.$from }) => {
  const from = selection.$from.parent;
  if (!drop || !isInGroup(from, 'list')) return slice;
  const isList = (node: Node) => isInGroup(node, 'list');
  const target = findAncestorPos($context, isList);
  const source = findAncestorPos(selection.$from, isList);
  if (target && !(target.pos === source?.pos && target.nodeAfter?.childCount === 1)) return slice;
  return closed(
    slice.content.content.map(node => (node.type.name === 'li' ? from.type.create(null, node) : node)),
  );
};

const matchDestinationStyle: Transform = (slice, _, { matchStyle }) =>
  matchStyle ? mapNodes(slice, node => (node.isText ? node.mark([]) : node)) : slice;

const foreignMarks = ['fontsize', 'fontname', 'forecolor'];

/** Phrase marks have a style and colours as blocks do. */
function unstyled({ attrs }: Node | Mark): Node['attrs'] | null {
  const styled = ['style', 'backgroundColor', 'color'].filter(name => attrs[name]);
  return styled.length ? { ...attrs, ...Object.fromEntries(styled.map(name => [name, null])) } : null;
}

/** A page's label has white letters on a dark ground: these can't be read there without their white. */
const isLabel = (marks: readonly Mark[]) =>
  marks.some(({ type, attrs }) => type.name === 'forecolor' && shadeOf(attrs.color) === 'light') &&
  marks.some(({ type, attrs }) => type.name === 'highlight' && shadeOf(attrs.bgColor) === 'dark');

/** Colours and fonts of other programs stay outside. */
const stripForeignStyle: Transform = (slice, _, { vqclipboard }) => {
  if (vqclipboard) return slice;
  return mapNodes(slice, node => {
    const dropped = isLabel(node.marks) ? [...foreignMarks, 'highlight'] : foreignMarks;
    const marks = node.marks
      .filter(mark => !dropped.includes(mark.type.name))
      .map(mark => mark.type.create(unstyled(mark) ?? mark.attrs));
    const attrs = unstyled(node);
    return attrs ? node.type.create(attrs, node.content, marks) : node.mark(marks);
  });
};

/** Whether the format would take the place of another that is there: a raised text isn't lowered. */
const excludes = (own: readonly Mark[], { type }: Mark) =>
  own.some(other => other.type === type || type.excludes(other.type));

/** Text that continues a paragraph looks like the text before it. */
const carryCaretMarks: Transform = (
  slice,
  state,
  { vqclipboard, matchStyle, $context = state.selection.$from },
) => {
  if (!slice.openStart || !slice.content.firstChild?.nodeAt(slice.openStart - 1)?.isText) return slice;
  const reference = $context.nodeBefore ?? $context.nodeAfter;
  if (!reference || reference.isTextblock) return slice;
  let marks: readonly Mark[] = (state.storedMarks ?? reference.marks).filter(
    ({ type }) => type.spec.inclusive !== false,
  );
  if (vqclipboard && !matchStyle) {
    const present = new Set<string>();
    slice.content.descendants(node => {
      for (const { type } of node.marks) present.add(type.name);
    });
    marks = marks.filter(
      ({ type: { name } }) => (name === 'fontname' || name === 'fontsize') && !present.has(name),
    );
  }
  if (!marks.length) return slice;
  return mapNodes(slice, node =>
    node.isText
      ? node.mark(marks.reduce((own, mark) => (excludes(own, mark) ? own : mark.addToSet(own)), node.marks))
      : node,
  );
};

/** The first line of what goes on behind other text. */
function withoutBox(content: Fragment, open: number): Fragment {
  const first = content.firstChild;
  if (!first || !open) return content;
  if (!first.isTextblock) return content.replaceChild(0, first.copy(withoutBox(first.content, open - 1)));
  const isTask = first.firstChild?.type.name === 'todo' && first.childCount > 1;
  return isTask ? content.replaceChild(0, first.copy(first.content.cut(1))) : content;
}

/** A task's words go on in a line, or as an item, without their box: it would stand amid the text, or be a second one. */
const joinLine: Transform = (slice, { selection }, { $context = selection.$from }) => {
  const { parentOffset, depth } = $context;
  const isAtTask = selection.empty && $context.nodeAfter?.type.name === 'todo';
  const isInItem = depth > 1 && hasRole($context.node(-1), 'item');
  if (!parentOffset && !isAtTask && !isInItem) return slice;
  const { content, openStart, openEnd } = slice;
  return new Slice(withoutBox(content, isInItem ? Math.max(openStart, 1) : openStart), openStart, openEnd);
};

const log = getLogger('paste');

/** The ordinary blocks that a block of foreign markup stands for. */
function convertForeign(node: Node, schema: Schema): Fragment {
  const { tr } = EditorState.create({ doc: schema.topNodeType.create(null, node) });
  if (foreignContentToBlocks(tr, 0)) clearPastedFormatting(tr, 0, 1);
  return tr.doc.content;
}

/** Leaves of any content what a table cell can hold. */
export function tableCellContent(content: Slice | Fragment, topCall = true): Slice {
  const fragment = content instanceof Slice ? content.content : content;
  const filtered = (inner: Fragment) => tableCellContent(inner, false).content;
  const kept = fragment.content.flatMap((node): Node | readonly Node[] => {
    const { name, schema } = node.type;
    if (node.isText || isInGroup(node, 'tablecontent')) return node;
    if (name === 'foreigncontent') return filtered(convertForeign(node, schema)).content;
    if (hasRole(node, 'table')) {
      const alone = topCall && content instanceof Slice && fragment.childCount === 1 && content.openStart < 3;
      if (alone) return node.copy(filtered(node.content));
      const cells: Node[] = [];
      node.descendants(inner => {
        if (!inner.type.spec.tableRole?.includes('cell')) return true;
        cells.push(inner);
        return false;
      });
      return cells.flatMap(cell => filtered(cell.content).content);
    }
    if (hasRole(node, 'row', 'cell')) return node.copy(filtered(node.content));
    if (hasRole(node, 'line', 'code')) return asParagraphs(node, schema);
    if (hasRole(node, 'box', 'item')) return filtered(node.content).content;
    if (!hasRole(node, 'rule')) log.error(`unexpected unacceptable pasted content for table: ${name}`);
    return [];
  });
  return closed(kept);
}

const plainText = (slice: Slice, schema: Schema) => {
  const text = slice.content.content.map(node => (node.isText ? node.text! : blockText(node))).join('\n');
  return text ? closed(schema.text(text)) : Slice.empty;
};

/** Content that would split a cell, box or code block is reduced to what fits there. */
const fitUnsplittableContext: Transform = (slice, state, { depth, $context = state.selection.$from }) => {
  if (!findAncestorPos($context, node => !!node.type.spec.unsplittable)) return slice;
  const isInline = slice.content.content.every(node => node.isInline);
  if ($context.parent.type.name === 'codeblock') return isInline ? slice : plainText(slice, state.schema);
  const type: NodeType = $context.node(depth ?? Math.max(0, $context.depth - 1)).type;
  if (canWrapIn(type, slice.content)) return slice;
  // Words from one heading, cell or box bring along what was around them, and go on in the line all the same.
  const inner = unwrapSlice(slice).slice;
  if (canWrapIn(type, inner.content)) return inner;
  // A list that stands in a cell takes them as it does elsewhere.
  if (hasRole(type, 'item') && slice.content.content.every(node => hasRole(node, 'item', 'list')))
    return slice;
  if (isInTable($context) || isInSmartTable($context)) return tableCellContent(slice);
  if (!hasRole(type, 'box')) return plainText(slice, state.schema);
  const paragraphs: Node[] = [];
  slice.content.descendants(node => {
    if (node.isTextblock) for (const line of asParagraphs(node, state.schema)) paragraphs.push(line);
    else if (node.isText) paragraphs.push(state.schema.nodes.p.create(null, node));
    return !node.isTextblock;
  });
  return closed(paragraphs);
};

const transforms = [
  wrapLooseText,
  completeRows,
  rewrapDroppedRows,
  rewrapDroppedListItems,
  matchDestinationStyle,
  stripForeignStyle,
  joinLine,
  carryCaretMarks,
  fitUnsplittableContext,
];

/** Adapts pasted or dropped content to the place where it lands. */
export const transformPastedSliceChain: Transform = (slice, state, options) =>
  transforms.reduce((result, transform) => transform(result, state, options), slice);
