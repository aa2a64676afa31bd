/*
 * Turns patterns typed at a line into blocks: code, callouts, headings, rules, tables, formulas
 * and pictures. Each rule's match looks at the typed text, and its process builds one transaction
 * that removes the pattern and puts the block in its place. A process that returns without
 * dispatching leaves the document as typed, so the checks may run on a half-built transaction. The
 * trigger is handed through because the blank or line break that set off the rule has to be
 * removed as well.
 */
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { EventAction, EventCategory } from '../../../common/analytics/vocabulary';
import { sourceRuns } from '../../../common/trust/addresses';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import { trackMarkdownUsage } from '../../base/analytics/markdownUsage';
import { holdsMoreThanText } from '../../base/blocks/blockLines';
import { defaultCodeBlockMeta } from '../../base/blocks/codeBlockMeta';
import { findAncestorPos } from '../../base/document/findNodes';
import { atStartOfParagraph } from '../../base/lists/paragraphs';
import { EMPTY_IMAGE_URL } from '../../base/resources/resourceUrls';
import type { Attrs } from '../../base/schema/specTypes';
import { createSmartTable } from '../../base/tables/createSmartTable';
import { encodeBase64Text } from '../../base/text/base64';
import type { Trigger, TypebehindRule } from '../../base/text/TypebehindRule';
import { addressInBrackets, byPattern, deleteTyped, replaceTyped } from '../../base/text/typedText';
import { insertHorizontalRule } from '../rules/insertHorizontalRule';

/**
 * Marks the transaction for analytics as made by typing, which tells it from the same change made
 * elsewhere.
 */
export const counted = (tr: Transaction, category: string, action: string): Transaction =>
  addAnalyticsMeta(tr, category, action, 'typebehind');

/** Makes another kind of text block of the line; nothing where its container doesn't take that kind. */
function convertLine(
  state: EditorState,
  start: number,
  end: number,
  trigger: Trigger,
  type: string,
  attrs: Attrs,
): Transaction | null {
  // Depth -1 is the line's container, and the index there is the line's own place in it.
  const $start = state.doc.resolve(start);
  const index = $start.index(-1);
  const nodeType = state.schema.nodes[type];
  // Asked before anything is deleted: setBlockType skips a block it can't change without an error,
  // and the pattern would be gone with nothing in return.
  if (!$start.node(-1).canReplaceWith(index, index + 1, nodeType)) return null;
  return deleteTyped(state, start, end, trigger).setBlockType(start, start, nodeType, attrs);
}

const createCodeblock: TypebehindRule = {
  name: 'createCodeblock',
  matchSchema: 'codeblock',
  match: byPattern(/^```$/),
  process(state, dispatch, _match, start, end, trigger) {
    // The pattern must already be gone when the rest of the line is checked, so the test runs on
    // the changed document. Returning there drops the transaction.
    const tr = convertLine(state, start, end, trigger, 'codeblock', { meta: defaultCodeBlockMeta() });
    // After Enter, what stood behind the pattern comes back from the line below.
    if (!tr || holdsMoreThanText(tr.doc, start, tr.doc.resolve(start).end(), true)) return;
    trackMarkdownUsage('codeblock', 'input');
    tr.setSelection(TextSelection.create(tr.doc, start));
    dispatch(counted(tr, EventCategory.NoteFormat, EventAction.Codeblock));
  },
};

/** Five characters: the pattern, and the blank or line break behind it. */
const exitSize = 7;

const exitCodeblock: TypebehindRule = {
  name: 'exitCodeblock',
  match: byPattern(/^````$/),
  process({ tr, schema }, dispatch, _match, start) {
    trackMarkdownUsage('codeblock', 'input');
    const $block = tr.doc.resolve(tr.doc.resolve(start).before());
    const block = $block.nodeAfter;
    // The node size counts the block's two boundaries besides its text: 5 + 2 = 7. With a single
    // child this means that nothing but the pattern is in the block, so a block with other content
    // is never removed.
    if (block?.childCount !== 1 || block.nodeSize !== exitSize) return;
    const end = $block.pos + block.nodeSize;
    // Either way a text block starts at the old position afterwards: the following one moves up,
    // or a new paragraph takes the place. That is why the caret can go to the position plus 1 in
    // both cases.
    if (tr.doc.resolve(end).nodeAfter?.isTextblock) tr.delete($block.pos, end);
    else tr.replaceWith($block.pos, end, schema.nodes.p.create());
    dispatch(tr.setSelection(TextSelection.create(tr.doc, $block.pos + 1)));
  },
};

const createCallout: TypebehindRule = {
  name: 'createCallout',
  matchSchema: 'callout',
  // Inside a callout the sign stays text, so callouts don't nest by typing.
  match: ({ selection, doc }, text) =>
    findAncestorPos(doc.resolve(selection.from), node => node.type.name === 'callout')
      ? null
      : /^>$/.exec(text),
  process(state, dispatch, _match, start, end, trigger) {
    const tr = deleteTyped(state, start, end, trigger);
    // Resolved in the changed document, since wrap needs positions that hold after the deletion.
    const range = tr.doc.resolve(start).blockRange();
    const { callout, p } = state.schema.nodes;
    if (range?.startIndex === undefined || range.parent.child(range.startIndex).type !== p) return;
    // The wrapper opens before the paragraph and moves its text by one: a caret at 1 belongs at 2
    // afterwards.
    tr.wrap(range, [{ type: callout }]).setSelection(TextSelection.create(tr.doc, start + 1));
    dispatch(counted(tr, EventCategory.NoteFormat, EventAction.Callout));
  },
};

const heading: TypebehindRule = {
  name: 'heading',
  matchSchema: 'h',
  match: byPattern(/^#{1,6}$/),
  // The level is the length of the matched text, so "###" gives 3.
  process(state, dispatch, [{ length: level }], start, end, trigger) {
    // Changing the block type replaces all attributes, so the alignment is read first and passed
    // on.
    const { textAlign } = state.doc.resolve(start).parent.attrs;
    const tr = convertLine(state, start, end, trigger, 'h', { level, textAlign });
    if (!tr) return;
    trackMarkdownUsage(`h${level}`, 'input');
    dispatch(counted(tr, EventCategory.NoteFormat, `h${level}`));
  },
};

const hr: TypebehindRule = {
  name: 'hr',
  matchSchema: 'hr',
  match: byPattern(/^(\*{3,}|-{3,}|={3,})$/),
  getTriggerType: () => ({ stopPropagation: true }),
  process(state, dispatch, _match, start, end, trigger) {
    trackMarkdownUsage('hr', 'input');
    const tr = insertHorizontalRule(state, start, end, trigger);
    dispatch(counted(tr, EventCategory.NoteInsert, EventAction.Divider));
  },
};

const smarttable: TypebehindRule = {
  name: 'smarttable',
  matchSchema: 'smarttable',
  // More rows than that nobody means, and no page could show.
  match: byPattern(/^((?:\[\s*\]){2,})(?:[x*](\d{1,3}))?$/),
  // For "[][ ][]x4" splitting at the closing brackets gives four parts, hence three columns, with
  // 4 rows. Without a number, or with 0, the table has one row.
  process(state, dispatch, [, brackets, rows], start, end, trigger) {
    const columns = brackets.split(']').length - 1;
    const table = createSmartTable(state.schema, { columns, rows: Number(rows) || 1 });
    const found = replaceTyped(state, start, end, trigger, table, false);
    if (!found) return;
    const { tr, pos } = found;
    const below = pos + table.nodeSize;
    const line = tr.doc.nodeAt(below);
    // Enter has already made a line below. It is removed only while empty; text that moved into it
    // stays.
    if (trigger === '\n' && line?.isTextblock && !line.content.size) tr.delete(below, below + line.nodeSize);
    // Table, row, cell and paragraph open before the first cell's text.
    tr.setSelection(TextSelection.create(tr.doc, pos + 4)).scrollIntoView();
    dispatch(counted(tr, EventCategory.NoteInsert, EventAction.Table));
  },
};

const mathblock: TypebehindRule = {
  name: 'mathblock',
  // Of two formulas in a line neither is taken for the other's end.
  match: byPattern(/^\$\$((?:(?!\$\$).)+)?\$\$$/),
  // "$$a$$" gives the formula "a", and "$$$$" an empty one. The block stores it in Base64, so the
  // plain text must not be put into the attribute.
  process(state, dispatch, [, latex = ''], start, end, trigger) {
    if (!atStartOfParagraph(state.doc.resolve(start), true)) return;
    const block = state.schema.nodes.mathblock.create({ latex: encodeBase64Text(latex) });
    const found = replaceTyped(state, start, end, trigger, block);
    if (!found) return;
    trackMarkdownUsage('mathblock', 'input');
    dispatch(found.tr.scrollIntoView());
  },
};

const img: TypebehindRule = {
  name: 'img',
  match: byPattern(new RegExp(`!\\[([^\\]\\n]+)\\](?:\\((${addressInBrackets})\\))?$`)),
  // "![cat]" alone is enough: the address then falls back to the empty picture's, and "cat"
  // becomes the alternative text. The pattern isn't bound to the start of the line, so words may
  // stand before it.
  process(state, dispatch, [, name, address = EMPTY_IMAGE_URL], start, end, trigger) {
    // For an address that this check reports, the typed text simply stays.
    if (sourceRuns(address)) return;
    const picture = state.schema.nodes.img.create({ url: address, src: address, alt: name });
    const found = replaceTyped(state, start, end, trigger, picture);
    if (!found) return;
    trackMarkdownUsage('images', 'input');
    dispatch(found.tr.scrollIntoView());
  },
};

/** Patterns that make a block of their line. */
export const blockRules = [
  createCodeblock,
  exitCodeblock,
  createCallout,
  heading,
  hr,
  smarttable,
  mathblock,
  img,
];
