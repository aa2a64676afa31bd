/*
 * Drives the undo history through bare editor states, with no view: each transaction is applied by
 * hand, and undo is then asked how many steps there are. Both tests use plugins that answer a
 * change with one of their own, since the grouping of such additions is what they pin down.
 */
import { undo, undoDepth } from 'prosemirror-history';
import { Schema } from 'prosemirror-model';
import { EditorState, Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test } from 'vitest';
import { inUndoSteps, undoHistory } from './undoSteps';

test('a command is undone whole, and apart from what was typed right before and after it', () => {
  const schema = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } });
  // Answers the command with a change of its own, which belongs to the command's.
  const addsMark = new Plugin({
    // The pattern matches "aB" but not "!aB", as "!" is no word character. So the plugin answers
    // once; an answer that matched again would be followed by another without end.
    appendTransaction: (_transactions, _before, { tr }) =>
      /^\w+B$/.test(tr.doc.textContent) ? tr.insertText('!', 0) : null,
  });
  let state = EditorState.create({ schema, plugins: [undoHistory(), addsMark] });
  const dispatch = (tr: typeof state.tr) => {
    state = state.apply(tr);
  };
  const { insertLine } = inUndoSteps({
    insertLine: {
      execCommand({ value: text, state: { tr }, dispatch: run }) {
        run?.(tr.insertText(String(text)));
        return true;
      },
    },
  });
  dispatch(state.tr.insertText('a'));
  insertLine?.execCommand?.({ name: 'insertLine', value: 'B', state, dispatch, view: {} as EditorView });
  dispatch(state.tr.insertText('c'));
  const texts = [state.doc.textContent];
  // Undo takes "c", then "B" together with "!", then "a".
  while (undoDepth(state)) {
    undo(state, dispatch);
    texts.push(state.doc.textContent);
  }
  expect(texts).toEqual(['!aBc', '!aB', 'a', '']);
});

test('what plugins add one after the other to a click in a new note is one step', () => {
  const schema = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } });
  const follows = (text: string, added: string) =>
    new Plugin({
      appendTransaction: (_transactions, _before, { tr }) =>
        tr.doc.textContent === text ? tr.insertText(added) : null,
    });
  // Creating a state runs no `appendTransaction`, so the note is empty until the first
  // transaction, which changes nothing itself: "" becomes "a", then "ab".
  const state = EditorState.create({ schema, plugins: [undoHistory(), follows('', 'a'), follows('a', 'b')] });
  expect(undoDepth(state.apply(state.tr))).toBe(1);
});
