/*
 * Implements the commands that read, append, renumber and remove book passages. A passage is a run
 * of top-level paragraphs whose summary attributes share one guid, with the book lines first and a
 * line for notes after them. Adding builds that run at the end of the note, while reading and
 * removing look only at the direct children of the document.
 */
import type { Node, Schema } from 'prosemirror-model';
import { TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../base/commands/commandModule';
import { markerKind, selectionInMarkers } from '../base/schema/markerGroupFinder';
import { type MarkerKindName, markerSummaryCodec } from '../base/schema/markerSummaryCodec';
import { setPageNumber } from './pageNumbers';

/** The texts of all passages that the reader marked, and the notes on them. */
export const summaryCommand: CommandModule = {
  queryCommandValue: ({ state: { doc } }) =>
    doc.children
      .filter(node => markerKind(node))
      .map(node => node.textContent)
      .join(''),
};

export const removeSummaryCommand: CommandModule = {
  execCommand({ state: { doc, tr }, dispatch }) {
    // Collected from last to first, so that a deletion does not shift the positions still waiting.
    // With marked paragraphs at 6 and 10, the one at 10 goes first and 6 still holds.
    const found: { from: number; to: number }[] = [];
    doc.forEach((node, pos) => {
      if (markerKind(node)) found.unshift({ from: pos, to: pos + node.nodeSize });
    });
    if (dispatch) {
      for (const { from, to } of found) tr.delete(from, to);
      dispatch(tr.scrollIntoView());
    }
    return true;
  },
  queryCommandEnabled: () => false,
};

export const bookFragmentCommand: CommandModule = {
  queryCommandValue: ({ state: { selection } }) => selectionInMarkers(selection, 'bookFragment'),
};

export const userExperienceCommand: CommandModule = {
  queryCommandValue: ({ state: { selection } }) => selectionInMarkers(selection, 'userExperience'),
};

interface Passage {
  book?: string | null;
  highlight?: string;
  pageNum?: string | number;
  time?: string | number;
  guid?: string;
}

/** The marked text, a line for the reader's own notes on it, and an empty line to go on. */
function passageBlocks(schema: Schema, { book, highlight, pageNum, time, guid }: Passage): Node[] {
  const { p } = schema.nodes;
  const marks = highlight ? [schema.marks.highlight.create({ bgColor: highlight })] : [];
  // One payload serves both kinds of line, so a generated guid is the same throughout the passage.
  // An empty or zero page number or time is stored as undefined.
  const payload = {
    guid: guid || crypto.randomUUID(),
    pageNum: pageNum || undefined,
    time: time || undefined,
  };
  const summary = (kind: MarkerKindName) => ({ summary: markerSummaryCodec.encode({ [kind]: payload }) });
  // ProseMirror allows no empty text nodes, so an empty line gets no content. A missing book text
  // still gives one empty book line.
  return [
    ...(book ?? '')
      .split(/\r?\n/)
      .map(line => p.create(summary('bookFragment'), line ? schema.text(line, marks) : null)),
    p.create(summary('userExperience')),
    p.create(),
  ];
}

/** `tovrasil`: appends a passage that was marked in a book. */
export const addPassageCommand: CommandModule<Passage> = {
  execCommand({ value, state: { tr, doc, schema }, dispatch, view }) {
    if (!dispatch) return true;
    const blocks = passageBlocks(schema, value ?? {});
    const last = doc.lastChild;
    // The passage needs a plain paragraph above it, so one is added when the note ends in another
    // block or in a marked paragraph.
    if (last?.type.name !== 'p' || markerKind(last)) blocks.unshift(schema.nodes.p.create());
    tr.insert(doc.content.size, blocks);
    // The last block is now the empty paragraph, so one before the end of the new document is the
    // position inside it.
    tr.setSelection(TextSelection.create(tr.doc, tr.doc.content.size - 1)).scrollIntoView();
    dispatch(tr);
    view.focus();
    return true;
  },
};

/** Corrects the page number of a passage. */
export const updatePageNumberCommand: CommandModule<Passage> = {
  execCommand({ value, state: { tr }, dispatch }) {
    if (!value?.guid) return false;
    if (!dispatch) return true;
    setPageNumber(tr, value.guid, value.pageNum ?? '');
    // An unknown guid or an unchanged number dispatches nothing, yet the command still reports
    // success.
    if (tr.docChanged) dispatch(tr);
    return true;
  },
};
