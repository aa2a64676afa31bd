/*
 * Paints the look of one word onto another and compares the marks letter by letter. Each pairing
 * of source and target gets a fresh note: the source is selected, the store gets its line height,
 * and the command starts the painter. A mouse press, a selection of the target and a release then
 * do the painting. Look, comments and text are checked before a single undo has to bring all marks
 * back.
 */
import { undo } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { updateCurrentPosStyles } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { plainStyles } from '../../base/store/slices/toolbar/styleState';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { testInOpenNote, vq } from '../testing/startPage';

testInOpenNote();

const commented = (text: string) =>
  `<span class="vq-comment-text" thread-id="c" thread-status="0">${text}</span>`;
const sources = { plain: 'source', bold: '<b>source</b>', commented: commented('<i>source</i>') };
/**
 * The underline and the strike are there to be lost: a painted word takes the source's look in
 * place of its own, not on top of it.
 */
const targets = {
  'a word': `<div>a <b>target</b> b</div>`,
  'a word with a comment': `<div>a ${commented('target')} b</div>`,
  'a part of a comment': `<div>${commented('a <u>target</u> b')}</div>`,
  'an item': `<ul><li>a ${commented('<s>target</s>')}</li></ul>`,
};

/** Each letter with its marks of those names, or without them. */
function letters(doc: Node, isMeant: (mark: string) => boolean): string[] {
  // One entry for each letter, with the names sorted so that the order of marks doesn't count. A
  // letter without such marks keeps the blank after it.
  const found: string[] = [];
  doc.descendants(({ text = '', marks }) => {
    const names = marks.map(({ type }) => type.name).filter(isMeant);
    for (const letter of text) found.push(`${letter} ${names.sort().join()}`);
  });
  return found;
}

const view = () => getEditorInstance()!.view;
function select(word: string): void {
  const { doc, tr } = view().state;
  doc.descendants(({ text }, pos) => {
    // Finds a word only within one text node, so a word to be selected must have the same marks
    // throughout.
    const at = text?.indexOf(word) ?? -1;
    if (at >= 0) tr.setSelection(TextSelection.create(doc, pos + at, pos + at + word.length));
  });
  view().dispatch(tr);
}

test.each(['1.65', '2'])(
  'a painted word looks like the first one, at one step, and all comments stay: line height %s',
  async lineheight => {
    for (const source of Object.values(sources))
      for (const [place, target] of Object.entries(targets)) {
        const { schema, plugins } = view().state;
        const doc = generateNoteDoc(`<vq-note><div>${source}</div>${target}</vq-note>`, schema);
        view().updateState(EditorState.create({ doc, plugins }));
        select('source');
        // The markup sets no line height, so the painter can have it only from the store.
        dispatchToStore(
          updateCurrentPosStyles({ ...plainStyles, value: { ...plainStyles.value, lineheight } }),
        );
        vq().execCommand('formatpainter', 'onetimeformat' as never);
        // It doesn't bubble: the view would select by itself.
        view().dom.firstElementChild!.dispatchEvent(new MouseEvent('mousedown'));
        select('target');
        view().dom.dispatchEvent(new MouseEvent('mouseup', { bubbles: true }));
        const looks = (of: Node) => letters(of, name => !['comment', 'abbr'].includes(name));
        // "source" is the first text of the note, so the first entry is its "s"; without the
        // letter and the blank, the names of its marks are left.
        const style = looks(doc)[0].slice(2);
        const comments = (of: Node) => letters(of, name => name === 'comment');
        // Painting may end after the mouse event has returned; the document is read only once the
        // class is gone.
        await expect.poll(() => view().dom.classList.contains('formatting')).toBe(false);
        const painted = view().state.doc;
        // Holds in both directions: the target keeps its comment, and the source's comment isn't
        // painted along.
        expect(comments(painted), `${source} on ${place}`).toEqual(comments(doc));
        expect(painted.textContent).toBe(doc.textContent);
        const at = painted.textContent.indexOf('target');
        // There is one entry for each character, so a place in the text is also a place in this
        // list.
        expect(looks(painted).slice(at, at + 6)).toEqual([...'target'].map(letter => `${letter} ${style}`));
        undo(view().state, view().dispatch);
        expect(letters(view().state.doc, () => true)).toEqual(letters(doc, () => true));
      }
  },
);
