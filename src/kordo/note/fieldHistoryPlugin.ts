import { Plugin } from 'prosemirror-state';
import { BoxHistory } from '../../common/dom/undo/BoxHistory';
import type { Untie } from '../../common/note/NoteLife';
import type { HistoryDirection } from '../base/commands/stepNote';
import { getEditorInstance } from '../base/editor/editorInstance';
import { noteLives } from '../base/editor/noteLives';

let history = new BoxHistory();

/** Goes back or on in the title, the form or the comment that one is writing. */
export const stepField = (direction: HistoryDirection): boolean => history.step(direction);

/** Keeps what is written beside the note's text. The browser's own steps would lead from there into the note. */
export const fieldHistoryPlugin = () =>
  new Plugin({
    view() {
      const ties: Untie[] = [];
      history = new BoxHistory();
      history.follow(
        (...given) => ties.push(noteLives.current.listen(...given)),
        direction => getEditorInstance()?.execCommand(direction),
      );
      return {
        destroy() {
          for (const untie of ties) untie();
        },
      };
    },
  });
