import { BoxHistory } from '../../common/dom/undo/BoxHistory';
import type { Untie } from '../../common/note/NoteLife';
import type { HistoryDirection } from '../base/commands/stepNote';
import { getEditorInstance } from '../base/editor/editorInstance';
import { noteLives } from '../base/editor/noteLives';

/** From now on, what is written in any field can be taken back there. */
export function followFields() {
  const history = new BoxHistory();
  const ties: Untie[] = [];
  history.follow(
    (...given) => ties.push(noteLives.current.listen(...given)),
    direction => getEditorInstance()?.execCommand(direction),
  );
  return {
    step: (direction: HistoryDirection) => history.step(direction),
    end() {
      for (const untie of ties) untie();
    },
  };
}
