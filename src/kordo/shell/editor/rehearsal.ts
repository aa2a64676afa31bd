import { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { noteLives } from '../../base/editor/noteLives';
import { whenIdle } from '../../base/views/VisibilityObserver';
import { readBlocks } from '../../base/vqml/generateNoteDoc';
import { notePlugins } from './features';

const line = '<div>Some <b>bold</b> words and <a href="https://a.example/">a link</a></div>';
const sample = `<h2>Heading</h2>${line.repeat(3)}<ul><li><div>Item</div></li></ul>`;

/**
 * Draws a few lines while the page waits for its first note, and takes them out again before anybody sees them.
 * The browser prepares code when it first runs: done ahead, a short first note is there in three quarters of the time.
 * `ask` asks of these lines what is asked of each note.
 */
export function rehearse(view: EditorView, ask: () => void): void {
  const waiting = noteLives.current;
  whenIdle(() => {
    if (noteLives.current !== waiting || waiting.isOver) return;
    const { state } = view;
    const doc = readBlocks(sample, state.schema);
    view.updateState(EditorState.create({ doc, plugins: [...notePlugins()] }));
    view.updateState(view.state.apply(view.state.tr));
    ask();
    view.updateState(state);
  });
}
