/** Whatever is selected in and around marked passages, they stay whole, and so does all that isn't selected. */
import { deleteSelection } from 'prosemirror-commands';
import type { Node } from 'prosemirror-model';
import { EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test } from 'vitest';
import { pluginsOf } from '../base/editor/EditorFeature';
import { asCut } from '../base/editor/sharedMetas';
import { markerKind, markerPayload, summaryOf } from '../base/schema/markerGroupFinder';
import type { MarkerKindName } from '../base/schema/markerSummaryCodec';
import { p, schema } from '../base/testing/noteView';
import { markerFeature } from './markerFeature';
import { deleteAcrossMarkerGroups } from './markerKeys';
import { transformMarkerPaste } from './markerPaste';

const line = (kind: MarkerKindName, guid: string, text: string) =>
  p({ summary: summaryOf(kind, { guid }) }, text);
/**
 * No letter occurs twice, so a letter alone tells where it came from. The first passage has two
 * lines of each kind and the second has one of each, with plain lines before, between and after
 * them.
 */
const note = schema.node('doc', null, [
  p('ab'),
  line('bookFragment', '1', 'cd'),
  line('bookFragment', '1', 'ef'),
  line('userExperience', '1', 'gh'),
  line('userExperience', '1', 'ij'),
  p('kl'),
  line('bookFragment', '2', 'mn'),
  line('userExperience', '2', 'op'),
  p('qr'),
]);

/**
 * Gives bookFragment1 for a book line of the first passage, and an empty string for a plain line.
 */
const partOf = (node: Node | null) => `${markerKind(node) ?? ''}${markerPayload(node)?.guid ?? ''}`;

/** Each letter with the part of the passage that it stands in. */
function lettersOf(doc: Node): { letter: string; part: string }[] {
  const letters: { letter: string; part: string }[] = [];
  doc.descendants((node, _pos, parent) => {
    for (const letter of node.text ?? '') letters.push({ letter, part: partOf(parent) });
  });
  return letters;
}

type Edit = (state: EditorState, dispatch: (tr: Transaction) => void) => void;

const edits: Record<string, { text: string; joins?: boolean; edit: Edit }> = {
  // A plain line then goes on in the last line of the passage above it, as by one press of Delete.
  deleted: {
    text: '',
    joins: true,
    // The marker command gets the first try, and the ordinary deletion runs only when that one
    // returns false.
    edit: (state, dispatch) => deleteAcrossMarkerGroups(state, dispatch) || deleteSelection(state, dispatch),
  },
  cut: { text: '', joins: true, edit: ({ tr }, dispatch) => dispatch(asCut(tr.deleteSelection())) },
  'pasted over': {
    text: 'XY',
    edit: (state, dispatch) => {
      // The slice runs from before X to after Y, so it is open by one paragraph at both ends, like
      // text copied from the middle of two lines.
      const pasted = schema.node('doc', null, [p('X'), p('Y')]).slice(1, 5);
      dispatch(state.tr.replaceSelection(transformMarkerPaste(pasted, { state } as EditorView)));
    },
  },
};

test.each(Object.entries(edits))(
  'what is %s takes nothing else, and leaves passages their parts',
  (_, { text, joins, edit }) => {
    const wrong: string[] = [];
    const ends: number[] = [];
    note.descendants((node, pos) => {
      // Each line has two letters, which gives its start, middle and end as possible ends of a
      // selection.
      if (node.isText) ends.push(pos, pos + 1, pos + 2);
    });
    // Nine lines with three positions each give 27 ends, and so 351 selections for each kind of
    // edit.
    for (const from of ends)
      for (const to of ends.filter(end => end > from)) {
        let state = EditorState.create({
          doc: note,
          selection: TextSelection.create(note, from, to),
          plugins: pluginsOf(markerFeature),
        });
        edit(state, tr => {
          state = state.apply(tr);
        });
        state.doc.check();
        // Without a separator between blocks this is just the selected letters, so the filter
        // below keeps the ones that had to survive.
        const selected = note.textBetween(from, to);
        const before = lettersOf(note).filter(({ letter }) => !selected.includes(letter));
        const after = lettersOf(state.doc).filter(({ letter }) => !text.includes(letter));
        // Each check gives the name of a fault or false: the surviving letters in their order, the
        // inserted text, and the part each survivor stands in. Where lines may join, a letter from
        // a plain line may end up in a passage, but a passage letter may not leave its part.
        const faults = [
          after.map(({ letter }) => letter).join('') !== before.map(({ letter }) => letter).join('') &&
            'text',
          state.doc.textContent.replace(/[a-z]/g, '') !== text && 'new text',
          after.some(({ part }, i) => part !== before[i]?.part && !(joins && !before[i]?.part)) && 'part',
        ];
        // A passage may vanish as a whole, but it must not keep book lines without a thought line,
        // or the reverse.
        const parts = new Set(state.doc.children.map(partOf));
        for (const guid of ['1', '2'])
          faults.push(
            parts.has(`bookFragment${guid}`) !== parts.has(`userExperience${guid}`) && `passage ${guid}`,
          );
        const found = faults.filter(Boolean).join();
        const shown = state.doc.children.map(node => `${partOf(node)}(${node.textContent})`).join(' ');
        // Faults are collected rather than thrown, so one run shows all the selections that go
        // wrong.
        if (found) wrong.push(`${selected}: ${found}: ${shown}`);
      }
    expect(wrong).toEqual([]);
  },
);
