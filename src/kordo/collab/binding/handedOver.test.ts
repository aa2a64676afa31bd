import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { afterEach, expect, test, vi } from 'vitest';
import { storedNote } from '../../../common/testing/storedNotes';
import { schema } from '../../base/testing/noteView';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { getVQML } from '../../base/vqml/vqmlWriter';
import { type Client, closeAll, openShared, started, synchronize } from '../testing/testClients';

vi.setConfig({ testTimeout: 120_000 });
afterEach(closeAll);

const read = (content: string): Node => generateNoteDoc(`<vq-note>${content}</vq-note>`, schema);

/** Without the names that each page makes up. */
const stored = (note: Node) => getVQML(note, schema).replace(/other-props:[^;]*;|--vq-blockId:[^;]*;/g, '');

async function openTwo(blocks: readonly Node[]): Promise<[Client, Client]> {
  const pages: [Client, Client] = [openShared(blocks), openShared()];
  await started();
  synchronize(...pages);
  return pages;
}

/** Most of them leave a note as long as it was. */
const changes = [
  [/<(\/?)b>/g, '<$1i>'],
  [/<(\/?)h1>/g, '<$1h2>'],
  [/checked="true"/g, 'checked="false"'],
  [/aa11/g, 'bb22'],
  [/rgb\(200, 0, 0\)/g, 'rgb(0, 0, 200)'],
  [/example.com/g, 'example.org'],
  [/center/g, 'right'],
  [/one/g, 'owe'],
  [/two/g, 'too many'],
  [/^/, '<div>first</div>'],
  [/^.*$/s, ''],
] as const;

test('what the host hands over anew takes the place of the note, on every page', () =>
  fc.assert(
    fc.asyncProperty(
      storedNote,
      fc.subarray([...changes], { minLength: 1 }),
      fc.nat(1),
      async (content, some, who) => {
        const pages = await openTwo(read(content).children);
        const note = read(some.reduce((text, [from, to]) => text.replace(from, to), content));
        const { view } = pages[who];
        view.updateState(EditorState.create({ doc: note, plugins: view.state.plugins }));
        await started();
        synchronize(...pages);
        for (const page of pages) expect(stored(page.view.state.doc)).toBe(stored(note));
        closeAll();
      },
    ),
    { numRuns: 60 },
  ));
