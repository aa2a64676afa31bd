/*
 * Tries locking and unlocking on generated notes with random selections. Each note is read and
 * simplified into an editor, cryptCommand decides whether the selection can be locked, and if so
 * the text is locked, shown, and put back. The note must then hold the same lines as before. The
 * cipher is replaced by functions that return the markup unchanged, so only the handling of the
 * document is under test.
 */
import fc from 'fast-check';
import type { Node } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { expect, test, vi } from 'vitest';
import { storedNote } from '../../common/testing/storedNotes';
import { platform } from '../base/config/platform';
import { schema } from '../base/testing/testEditor';
import { fixTables, simplifyForeignContent } from '../base/vqml/foreignContent';
import { generateNoteDoc } from '../base/vqml/generateNoteDoc';
import { cryptCommand } from './cryptCommand';
import { lockSelection, restoreText, unlockSelection } from './lockedText';
import { showText } from './shownText';

// Readable, and ready at once.
vi.mock('./cipher/textCipher', () => ({
  encryptText: async (_: string, markup: string) => markup,
  decryptText: async (_: string, markup: string) => markup,
}));

/** Each line, letter by letter with its formats. A link that was locked in part may be two then. */
function linesOf(doc: Node): string[] {
  const passing = ['guid', 'textContent'];
  // Writes guid and textContent as null at any depth, so differences in them don't count.
  const write = (value: unknown) =>
    JSON.stringify(value, (name, part) => (passing.includes(name) ? null : part));
  const lines: string[] = [];
  doc.descendants(node => {
    if (!node.isTextblock) return true;
    // Letter by letter, because restored text may be cut into other pieces: ab in one piece or in
    // two gives the same line as long as the marks agree.
    const letters = node.children.flatMap(piece =>
      piece.isText ? [...piece.text!].map(letter => `${letter}${write(piece.marks)}`) : write(piece),
    );
    lines.push(`${node.type.name}: ${letters.join(' ')}`);
    return false;
  });
  return lines;
}

test('whatever text of a note can be locked comes back as it was, with all around it', async () => {
  platform.init('web');
  let count = 0;
  await fc.assert(
    fc.asyncProperty(storedNote, fc.nat(999), fc.nat(999), async (markup, one, other) => {
      const read = generateNoteDoc(`<vq-note>${markup}</vq-note>`, schema);
      const { doc } = simplifyForeignContent(fixTables(EditorState.create({ doc: read })));
      const view = new EditorView(null, { state: EditorState.create({ doc }) });
      // Both numbers become fractions of the note's size, so they fit any note: 500 in a note of
      // size 40 gives 20, and 999 gives 39.
      const [start, end] = [one, other].map(part =>
        doc.resolve(Math.floor((part / 1000) * doc.content.size)),
      );
      view.dispatch(view.state.tr.setSelection(TextSelection.between(start, end)));
      const { state, dispatch } = view;
      // Here the command serves as the judge of what can be locked; selections it refuses are
      // passed over.
      if (cryptCommand.execCommand!({ name: 'crypt', value: undefined, state, dispatch, view })) {
        count++;
        expect(await lockSelection(view, 'pass', 'hint')).toBe(true);
        // Unlocks the same block twice, first only showing it and then replacing it, so a shown
        // block must still be open to restoring.
        for (const show of [showText, restoreText])
          expect(await unlockSelection(view, 'pass', show)).toBe(true);
        view.state.doc.check();
        expect(linesOf(view.state.doc)).toEqual(linesOf(doc));
      }
      view.destroy();
    }),
    { numRuns: 300 },
  );
  // Guards against a test that passes because nearly all selections were refused.
  expect(count).toBeGreaterThan(20);
});
