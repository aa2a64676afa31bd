import { history, undo, undoDepth } from 'prosemirror-history';
import { Schema } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { expect, test } from 'vitest';
import { inUndoSteps } from './undoSteps';

test('a command is undone apart from what was typed right before and after it', () => {
  const schema = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } });
  let state = EditorState.create({ schema, plugins: [history()] });
  const dispatch = (tr: typeof state.tr) => {
    state = state.apply(tr);
  };
  const { insertLine } = inUndoSteps({
    insertLine: {
      execCommand(_name, text, { tr }, run) {
        run?.(tr.insertText(text));
        return true;
      },
    },
  });
  dispatch(state.tr.insertText('a'));
  insertLine?.execCommand?.('insertLine', 'B', state, dispatch, {} as EditorView);
  dispatch(state.tr.insertText('c'));
  dispatch(state.tr.insertText('d'));
  expect(state.doc.textContent).toBe('aBcd');
  expect(undoDepth(state)).toBe(3);
  undo(state, dispatch);
  expect(state.doc.textContent).toBe('aB');
  undo(state, dispatch);
  expect(state.doc.textContent).toBe('a');
});
