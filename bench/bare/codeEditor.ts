/*
 * Puts an open function on the window that loads the TSX language support and mounts a CodeMirror
 * view of the given text in the body, with line numbers, undo history, highlighting and key
 * bindings; every call adds another view.
 */
import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import { defaultHighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { languages } from '@codemirror/language-data';
import { EditorState } from '@codemirror/state';
import { EditorView, keymap, lineNumbers } from '@codemirror/view';

/** The code editor alone, with what a code block shows of it. */
Object.assign(window, {
  async open(code: string) {
    const language = await languages.find(({ name }) => name === 'TSX')!.load();
    const extensions = [
      lineNumbers(),
      history(),
      syntaxHighlighting(defaultHighlightStyle),
      keymap.of([...defaultKeymap, ...historyKeymap]),
      language,
    ];
    new EditorView({ state: EditorState.create({ doc: code, extensions }), parent: document.body });
  },
});
