import type { Node } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { numberedLevel } from '../../../common/text/headingPatterns';
import type { Dispatch } from '../../base/commands/commandModule';
import { asUndoStep, joinUndoStep } from '../../base/commands/undoSteps';
import { pageCommands } from '../../base/editor/pageCommands';
import { HostNotifier } from '../../base/host/hostNotifier';
import { markerRecord } from '../../base/schema/markerGroupFinder';

const log = getLogger('ai');
const indent = 8;
const longestBoldHeading = 30;

interface PlacedLine {
  pos: number;
  node: Node;
}

const beginsWithLink = ({ firstChild }: Node) => !!firstChild?.marks.some(({ type }) => type.name === 'link');

/**
 * The lines that formatting may change, in order: their place here is their block index. Passages marked in a book, and
 * the lines for the reader's thoughts on them, stay what they are.
 */
function formattableLines({ doc }: EditorState | Transaction): PlacedLine[] {
  const lines: PlacedLine[] = [];
  doc.forEach((node, pos) => {
    if (node.type.name === 'p' && !markerRecord(node) && !beginsWithLink(node)) lines.push({ pos, node });
  });
  return lines;
}

const isBold = ({ marks }: Node) => marks.some(({ type }) => type.name === 'bold');

function hasHeading(doc: Node): boolean {
  let found = false;
  doc.descendants(node => {
    found ||= node.type.name === 'h';
    return !found && !node.isTextblock;
  });
  return found;
}

function getParagraphContent(state: EditorState) {
  const value = formattableLines(state).map(({ node }, blockIndex) => ({
    blockIndex,
    plainText: node.textContent.trim(),
    hasBoldMark: node.children.some(isBold),
  }));
  return { value, success: true, hasTitle: hasHeading(state.doc) };
}

/** Numbered lines are headings; without any, short bold ones are. */
function chooseLevels(state: EditorState): number[] {
  const lines = getParagraphContent(state).value;
  const levels = lines.map(({ plainText }) => numberedLevel(plainText));
  if (levels.some(Boolean)) return levels;
  return lines.map(({ plainText, hasBoldMark }) =>
    hasBoldMark && plainText.length <= longestBoldHeading ? 1 : 0,
  );
}

function makeHeadings(state: EditorState, dispatch: Dispatch): boolean {
  const { tr, schema } = state;
  const levels = chooseLevels(state);
  formattableLines(state).forEach(({ pos }, index) => {
    if (!levels[index]) return;
    try {
      tr.setNodeMarkup(tr.mapping.map(pos), schema.nodes.h, { level: levels[index] });
    } catch (error) {
      log.error('convert header failed', errorText(error));
    }
  });
  if (tr.docChanged) dispatch(asUndoStep(tr));
  return tr.docChanged;
}

/** Gives the line eight blanks to begin with. */
function indentLine(tr: Transaction, pos: number, node: Node): void {
  const text = node.textBetween(0, node.content.size, '', '\uFFFC');
  // The mark that keeps blanks before a check box apart isn't one of them.
  const [lead, mark, blanks] = /^(\u200B(?=\s))?(\s*)/.exec(text)!;
  const start = pos + 1;
  if (blanks.length > indent) tr.delete(start + (mark?.length ?? 0), start + lead.length - indent);
  else if (blanks.length < indent) {
    const first = node.firstChild!;
    const separator = first.type.name === 'todo' ? '\u200B' : '';
    // They are as large as the text, but have no part in its lines and colours.
    const size = first.marks.filter(({ type }) => type.name === 'fontsize');
    tr.insert(start, first.type.schema.text(separator + '\u00A0'.repeat(indent - blanks.length), size));
  }
}

function formatFirstLineIndents(view: EditorView, isSameStep: boolean): void {
  const { state } = view;
  const { tr } = state;
  // Who stands in an empty line writes there next.
  const written = view.hasFocus() ? state.selection.$from.parent : undefined;
  for (const { pos, node } of formattableLines(state).reverse()) {
    try {
      if (node.content.size) indentLine(tr, pos, node);
      else if (node !== written && tr.doc.childCount > 1) tr.delete(pos, pos + node.nodeSize);
    } catch (error) {
      log.error(
        node.content.size ? 'format first line indent failed' : 'format empty line failed',
        errorText(error),
      );
    }
  }
  if (tr.docChanged) view.dispatch(isSameStep ? joinUndoStep(tr, state) : asUndoStep(tr));
}

function attempt(complaint: string, step: () => void): void {
  try {
    step();
  } catch (error) {
    log.error(complaint, errorText(error));
  }
}

/** Tidies the whole note: headings, first-line indents, no empty lines, the recommended spacing. */
export function tidyNote(view: EditorView, dispatch: Dispatch): void {
  const spacing = { lineHeight: 'recommend', paragraphSpacing: 'recommend' };
  const madeHeadings = makeHeadings(view.state, dispatch);
  attempt('formatStyle error: ', () => formatFirstLineIndents(view, madeHeadings));
  attempt('changePageSetting error: ', () => pageCommands().execCommand('changePageSetting', spacing));
  HostNotifier.send('aiFormatingDone', { result: true, ...spacing });
}

/** The paragraphs as JSON text, for the assistant to say which are headings. */
export function listParagraphs(state: EditorState): string {
  const { doc } = state;
  const first = doc.firstChild;
  const isEmpty =
    doc.childCount === 1 && first?.type.name === 'p' && !first.content.size && !first.attrs.indent;
  const hasTitle = hasHeading(doc);
  try {
    const blocks = formattableLines(state).map(({ node }, blockId) => ({
      block_id: blockId,
      plain_text: node.children
        .map(child => (isBold(child) ? `<b>${child.textContent}</b>` : child.textContent))
        .join('')
        .trim(),
    }));
    log.info(`${blocks.length} paragraphs can be formatted`);
    return JSON.stringify({ value: JSON.stringify(blocks), success: true, hasTitle, isEmpty });
  } catch (error) {
    log.error('The paragraphs could not be listed:', errorText(error));
    return JSON.stringify({ value: '', success: false, hasTitle, isEmpty });
  }
}
