/*
 * Sends randomly made notes through one shared editor to check that a save keeps what a person
 * sees, that saving a saved note alters nothing, and that one typed letter leaves the rest alone.
 * Each note goes in through the `content` command and comes back through savedContent, so loading
 * and saving are tested together. The editor is started once for all tests, so each load has to
 * replace the note before it completely.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { forRandomNotes } from '../../../common/testing/storedNotes';
import { whatShows } from '../../../common/testing/whatShows';
import type { Editor } from '../../base/editor/Editor';
import { savedContent, startEditor } from '../testing/startEditor';

let editor: Editor;
beforeAll(async () => {
  editor = await startEditor('<vq-note><div>x</div></vq-note>');
  editor.enterEditMode();
});
afterAll(() => editor.cleanup());

function open(note: string): void {
  editor.execCommand('content', `<vq-note>${note}</vq-note>`);
}
function save(note: string): string {
  open(note);
  return savedContent(editor);
}

test('a note that is only opened and saved keeps all that a person would miss', () => {
  const changed = vi.fn();
  editor.on('change', changed);
  forRandomNotes(note => {
    open(note);
    // Whatever was told while the note was loading is dropped, so the check below speaks of the
    // save alone.
    changed.mockClear();
    expect(whatShows(savedContent(editor))).toEqual(whatShows(note));
    expect(changed).not.toHaveBeenCalled();
  });
});

test('the second save of a note equals the first', () =>
  forRandomNotes(note => {
    const once = save(note);
    expect(save(once)).toBe(once);
  }));

test('a letter that is typed changes nothing else', () =>
  forRandomNotes(note => {
    const before = save(note);
    const walker = document.createTreeWalker(editor.field, NodeFilter.SHOW_TEXT);
    const texts: Text[] = [];
    for (let at = walker.nextNode(); at; at = walker.nextNode()) {
      const around = at.parentElement!;
      if ((at as Text).data.trim() && around.isContentEditable && around.checkVisibility())
        texts.push(at as Text);
    }
    if (!texts.length) return;
    // The note's length picks the text, so the same note is tried at the same spot again: 23
    // characters and 7 texts give index 2.
    const text = texts[note.length % texts.length];
    editor.field.focus();
    // One letter before the end of the visible text, but no nearer the start than 1: “word” gives
    // 3, “a” gives 1.
    document.getSelection()!.collapse(text, Math.max(text.data.trimEnd().length - 1, 1));
    document.execCommand('insertText', false, 'Q');
    const after = savedContent(editor);
    expect(after).toContain('Q');
    expect(after.replace('Q', '')).toBe(before);
  }));
