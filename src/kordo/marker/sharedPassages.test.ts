/*
 * Checks that the lines of a passage end up with one page number when two clients edit it at the
 * same time. Each case changes the number at one client and splits a line at the other, with
 * exchanges in between as the case needs; afterwards both documents have to agree.
 */
import { TextSelection } from 'prosemirror-state';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { editorConfig } from '../base/config/editorConfig';
import { platform } from '../base/config/platform';
import { pluginsOf } from '../base/editor/EditorFeature';
import { pluginKeys } from '../base/editor/pluginKeys';
import { markerPayload, summaryOf } from '../base/schema/markerGroupFinder';
import type { MarkerKindName } from '../base/schema/markerSummaryCodec';
import { p } from '../base/testing/noteView';
import { standingNote } from '../base/testing/standingNote';
import { type Client, closeAll, openShared, started, synchronize } from '../collab/testing/testClients';
import { updatePageNumberCommand } from './bookNoteCommands';
import { markerFeature } from './markerFeature';

beforeEach(() => {
  editorConfig.init({ env: { client: 'web' }, rte: {}, user: {} } as never);
  platform.init('web');
  standingNote();
});
afterEach(closeAll);

const line = (kind: MarkerKindName, text: string) =>
  p({ summary: summaryOf(kind, { guid: 'g', pageNum: 1 }) }, text);

const setPage = ({ view }: Client, pageNum: number) =>
  updatePageNumberCommand.execCommand!({
    value: { guid: 'g', pageNum },
    state: view.state,
    dispatch: view.dispatch.bind(view),
    view,
  } as never);

/** As Enter does it. */
function splitThought({ view }: Client): void {
  const { tr, doc } = view.state;
  // The end of the text in the last block but one. With "book", "thought" and "end" the blocks
  // take 6, 9 and 5 positions, so 20 - 5 - 1 = 14, right behind "thought". The split at 17 then
  // falls after "and".
  const end = doc.content.size - doc.lastChild!.nodeSize - 1;
  view.dispatch(
    tr
      .setSelection(TextSelection.create(doc, end))
      .insertText('and more')
      .split(end + 3),
  );
}

const undo = ({ view }: Client) => pluginKeys.yUndo.getState(view.state)!.undoManager.undo();

const pagesOf = ({ view }: Client) =>
  view.state.doc.children.slice(0, -1).map(node => markerPayload(node)?.pageNum);

// At first the new line brings the old 1 into a passage set to 42. In the second case it is split
// off with 42 before the undo puts the other lines back to 1. Either way two lines of three have
// the expected number.
test.each<[string, number, (a: Client, b: Client) => void]>([
  [
    'the number is set at that moment',
    42,
    (a, b) => {
      setPage(a, 42);
      splitThought(b);
    },
  ],
  [
    'the number is taken back later',
    1,
    (a, b) => {
      setPage(a, 42);
      synchronize(a, b);
      splitThought(b);
      synchronize(a, b);
      undo(a);
    },
  ],
])('a passage has one page number, though somebody adds a line to it and %s', async (_when, page, change) => {
  const blocks = [line('bookFragment', 'book'), line('userExperience', 'thought'), p('end')];
  const [a, b] = [blocks, []].map(own => openShared(own, pluginsOf(markerFeature)));
  await started();
  synchronize(a, b);
  change(a, b);
  // A correction that one client makes after an exchange reaches the other in a later round.
  for (let round = 0; round < 3; round++) {
    synchronize(a, b);
    await started();
  }
  for (const client of [a, b]) expect(pagesOf(client)).toEqual([page, page, page]);
});
