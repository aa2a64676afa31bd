import { type Node as DocNode, Fragment, type ResolvedPos, type Schema, Slice } from 'prosemirror-model';
import { findAncestorPos } from '../base/document/findNodes';
import { hasRole } from '../base/schema/nodeRoles';
import { getColumnWidths } from '../base/tables/columnWidths';
import { findAnyTable } from '../base/tables/tableFinders';
import { cleaning } from '../base/vqml/cleaning.carried';
import { ListRepairingParser, orderedRules } from '../base/vqml/ListRepairingParser';
import type { MarkupParseOptions } from '../base/vqml/parser/ParseContext';
import { isBlock } from '../base/vqml/staging/layoutSpace';
import { freeTextBesideChips } from '../base/vqml/staging/textBesideChips';
import { removeStyleProperty } from '../base/vqml/styles';
import { cleanClipboard, removeClipboardMarkers } from './cleanClipboard';
import { clipboardMarkup } from './clipboardMarkup.carried';
import { isOwnMarkup } from './ownMarkup';
import { updateStyle } from './updateStyle';

/** How far a slice read from foreign HTML may join the text around it. */
export interface OpenDepths {
  openStart: number;
  openEnd: number;
}

let pending: OpenDepths | null = null;

/** Hands the depths of the last read over, once. */
export function takePendingOpenDepths(): OpenDepths | null {
  const depths = pending;
  pending = null;
  return depths;
}

/** These arrive as blocks of their own instead of joining the paragraph at the caret. */
const staysWhole = (element: Element) =>
  /^(?:H[1-6]|OL|TABLE|UL)$/.test(element.nodeName) ||
  element.getAttribute('data-vq-codeblock') === 'true' ||
  element.getAttribute('data-vq-todo') === 'true';

const wrappers = ':is(div, span, section, article, main, center, font):not([style*="-vq-"])';

function chainLength(node: Node | null, next: 'firstChild' | 'lastChild'): number {
  let length = 0;
  for (let step = node; step; step = step[next]) length++;
  return length;
}

/** The block at one end: mails and pages have elements around several that only say how they look. */
function edgeBlock(root: Node, side: 'firstChild' | 'lastChild'): Node | null {
  let edge = root[side];
  while (edge instanceof Element && edge.matches(wrappers) && isBlock(edge[side])) edge = edge[side];
  return edge;
}

function openDepthsOf(root: Node): OpenDepths {
  const [first, last] = [edgeBlock(root, 'firstChild'), edgeBlock(root, 'lastChild')];
  if (!(first instanceof Element)) return { openStart: 0, openEnd: 0 };
  const openStart = staysWhole(first) ? 0 : chainLength(first, 'firstChild');
  const endsWhole = last instanceof Element && staysWhole(last);
  return {
    openStart,
    openEnd: endsWhole || (first === last && !openStart) ? 0 : chainLength(last, 'lastChild'),
  };
}

/** Cells copied out of a table tell their widths themselves; their new table keeps them. */
function withColumns(table: DocNode): DocNode {
  if (table.attrs.cols?.length || !table.firstChild?.children.some(cell => cell.attrs.colwidth)) return table;
  const cols = getColumnWidths(table);
  const width = `${cols.reduce((sum, col) => sum + col.width, 0)}px`;
  return table.type.create({ ...table.attrs, cols, width }, table.content, table.marks);
}

const cleaned = (fragment: Fragment): Fragment =>
  Fragment.fromArray(
    fragment.content.map((node: DocNode) => {
      if (node.type.name === 'foreigncontent')
        return node.type.create(
          { ...node.attrs, vqml: cleaning().cleanBoxedMarkup(node.attrs.vqml ?? '') },
          null,
          node.marks,
        );
      if (node.isTextblock || node.isLeaf) return node;
      const whole = node.copy(cleaned(node.content));
      return node.type.spec.tableRole === 'table' ? withColumns(whole) : whole;
    }),
  );

/** Rows are read alone where they can join a table; elsewhere their own table comes with them. */
function withTable(dom: Element | DocumentFragment, $context: ResolvedPos | null | undefined) {
  if (!(dom instanceof Element) || findAnyTable($context)) return dom;
  return dom.closest('table')?.parentElement ?? dom;
}

const isIn = ({ context }: MarkupParseOptions, role: 'box' | 'list') =>
  !!context && !!findAncestorPos(context, node => hasRole(node, role));

/**
 * The older editor copies a smart table with the row that shows it the columns' titles. Where that is all, it is text
 * like any other; as such a row it would be left out when the note is read again.
 */
function readTitleRows(root: ParentNode): void {
  for (const row of root.querySelectorAll('tr[style*="-vq-compatible"]')) {
    const table = row.closest('table');
    if (table?.style.getPropertyValue('--vq-headInfos') && table.rows.length > 1) row.remove();
    else updateStyle(row, style => removeStyleProperty(style, '--vq-compatible'));
  }
}

/** Reads clipboard HTML into a slice of the note. */
export class ClipboardParser extends ListRepairingParser {
  static fromSchema(schema: Schema): ClipboardParser {
    schema.cached.clipboardParser ??= new ClipboardParser(schema, ClipboardParser.schemaRules(schema));
    return schema.cached.clipboardParser;
  }

  static schemaRules(schema: Schema) {
    return orderedRules(schema, spec => spec.parseClipboard);
  }

  /** Of a note all formats are its own, a pale or translucent marker too, and the colours of its tables. */
  private static forNotes(schema: Schema): ListRepairingParser {
    const { table, smarttable } = schema.nodes;
    const formats = new Set<unknown>(
      [...Object.values(schema.marks), table, smarttable].map(type => type.spec),
    );
    schema.cached.copiedNoteParser ??= new ListRepairingParser(
      schema,
      orderedRules(schema, spec => (formats.has(spec) ? spec.parseVQML : spec.parseClipboard)),
    );
    return schema.cached.copiedNoteParser;
  }

  parseSlice(copied: Element | DocumentFragment, options: MarkupParseOptions = {}): Slice {
    const whole = withTable(copied, options.context);
    const isOwn = isOwnMarkup(whole);
    const markup = clipboardMarkup();
    if (!isOwn) {
      markup.readForeignBoxes(whole);
      markup.readCellLooks(whole);
    }
    markup.spaceEmbedBlocks(whole);
    const dom = cleanClipboard(whole, this.schema, isOwn);
    const isNote = isOwn || !!dom.querySelector('[style*="-vq-clipboard"]');
    removeClipboardMarkers(dom);
    let root: Element | DocumentFragment = dom;
    if (isNote && !isOwn) {
      freeTextBesideChips(dom);
      readTitleRows(dom);
    }
    if (!isOwn)
      root = isNote
        ? markup.normalizeNoteMarkup(dom)
        : markup.normalizeForeignMarkup(dom, isIn(options, 'box'));
    // A list is pasted as a whole, also one that becomes several.
    if (!root.querySelector('[data-pm-slice]')) pending = openDepthsOf(root);
    markup.checkboxSpansToTodoLists(root, isIn(options, 'list'));
    const settings: MarkupParseOptions = { ...options, preserveWhitespace: 'full' };
    const { content, openStart, openEnd } = isNote
      ? ClipboardParser.forNotes(this.schema).parseSlice(root, settings)
      : super.parseSlice(root, settings);
    return new Slice(cleaned(content), openStart, openEnd);
  }
}
