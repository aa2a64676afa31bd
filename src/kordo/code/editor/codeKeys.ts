/*
 * Builds the key bindings of a code editor that sits inside a note. For each key CodeMirror tries
 * the bindings in order until one returns true, so these stand before the default ones, and
 * returning false hands the key on. Undo and redo go to the `step` callback, while the arrows, a
 * repeated select-all and Ctrl-Enter can move selection and focus to the note.
 */
import { closeBracketsKeymap } from '@codemirror/autocomplete';
import { defaultKeymap, indentLess, indentMore, selectAll } from '@codemirror/commands';
import { selectNextOccurrence } from '@codemirror/search';
import type { Extension } from '@codemirror/state';
import { EditorView as CodeView, type Command, keymap } from '@codemirror/view';
import { exitCode } from 'prosemirror-commands';
import { AllSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { HistoryDirection } from '../../base/commands/stepNote';
import { selectForReader } from '../../base/editor/selectForReader';
import { leaveCodeBlock } from './leaveCodeBlock';

/** What changes the lines also shows them. */
const inSight =
  (command: Command): Command =>
  code => {
    if (!command(code)) return false;
    // Read after the command has run, as the selection from before may not fit the changed text.
    const { main } = code.state.selection;
    code.dispatch({ effects: CodeView.scrollIntoView(main, { y: 'nearest', yMargin: 100 }) });
    return true;
  };

/** The keys of the code, of which some lead out into the note. */
export function codeKeys(
  view: EditorView,
  getPos: () => number | undefined,
  step: (direction: HistoryDirection) => void,
): Extension {
  const leave = (unit: 'line' | 'char', direction: -1 | 1) => (code: CodeView) =>
    leaveCodeBlock(code, view, getPos, unit, direction);
  // The key counts as handled even when there was nothing to step through, so the browser's own
  // undo stays out.
  const handled = (direction: HistoryDirection) => () => {
    step(direction);
    return true;
  };
  // True claims the key without doing anything; anywhere else the deletion bindings further down
  // get it.
  const isAtStart = ({ state }: CodeView) => state.selection.main.empty && state.selection.main.head === 0;
  return keymap.of([
    { key: 'Mod-d', run: selectNextOccurrence, preventDefault: true },
    { key: 'ArrowUp', run: leave('line', -1) },
    { key: 'ArrowLeft', run: leave('char', -1) },
    { key: 'ArrowDown', run: leave('line', 1) },
    { key: 'ArrowRight', run: leave('char', 1) },
    { key: 'Mod-ArrowLeft', mac: 'Alt-ArrowLeft', run: leave('char', -1) },
    { key: 'Mod-ArrowRight', mac: 'Alt-ArrowRight', run: leave('char', 1) },
    // By paragraph, where Ctrl does that.
    { win: 'Ctrl-ArrowUp', linux: 'Ctrl-ArrowUp', run: leave('line', -1) },
    { win: 'Ctrl-ArrowDown', linux: 'Ctrl-ArrowDown', run: leave('line', 1) },
    { key: 'Mod-z', run: handled('undo'), shift: handled('redo') },
    { key: 'Mod-y', run: handled('redo') },
    // The block stays, whatever is before it.
    { key: 'Backspace', run: isAtStart },
    { key: 'Mod-Backspace', run: isAtStart },
    {
      key: 'Mod-a',
      run(code) {
        const { from, to } = code.state.selection.main;
        // With ten characters and the caret at 4, this selects 0 to 10, and the next press goes
        // past it. Empty code goes past it at the first press.
        if (from > 0 || to < code.state.doc.length) return selectAll(code);
        // Once more, and all of the note is meant.
        if (view.editable) {
          view.dispatch(view.state.tr.setSelection(new AllSelection(view.state.doc)));
          view.focus();
        } else selectForReader(view);
        return true;
      },
    },
    {
      key: 'Ctrl-Enter',
      run() {
        if (!view.editable) return false;
        // This works on the note's selection, not the code's, so it relies on that standing in
        // this block.
        exitCode(view.state, view.dispatch);
        view.focus();
        return true;
      },
    },
    ...closeBracketsKeymap,
    ...defaultKeymap,
    { key: 'Tab', run: inSight(indentMore), shift: inSight(indentLess) },
  ]);
}
