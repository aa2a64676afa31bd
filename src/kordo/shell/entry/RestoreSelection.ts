import { AllSelection, NodeSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { parseJson } from '../../../common/text/parseJson';
import { keepRange } from '../../base/document/keptRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import type { PageCommands } from '../../base/editor/pageCommands';

interface SavedSelection {
  anchor: number;
  head: number;
  type?: 'text';
}

/** Collapses the selection for a moment, so that the host's own menu goes away. */
export class RestoreSelection {
  readonly name = 'restoreSelection';
  currState: SavedSelection | null = null;
  private mediator!: PageCommands;

  initialize(mediator: PageCommands): void {
    this.mediator = mediator;
  }

  execCommand(_name: string, value?: { time?: number }): true {
    const selection: SavedSelection = parseJson(this.mediator.queryCommandValue('selection') as string);
    const { anchor, head } = selection;
    if (anchor === head) {
      this.currState = null;
      return true;
    }
    const view = getEditorInstance()?.view;
    if (!view) return true;
    // Without a type, text that begins with a check box or a date would come back as that alone.
    const type = view.state.selection instanceof NodeSelection ? undefined : 'text';
    const { doc, selection: before } = view.state;
    // Selected cells, and all of a note, are more than the text between two places.
    const whole = before instanceof CellSelection || before instanceof AllSelection ? before : null;
    const saved: SavedSelection = { anchor, head, type };
    this.currState = saved;
    this.mediator.execCommand('selection', { anchor, head: anchor, type });
    const caret = view.state.selection;
    const place = keepRange(view, caret.head);
    const text = keepRange(view, Math.min(anchor, head), Math.max(anchor, head));
    noteLives.current.setTimeout(() => {
      const { selection: now } = view.state;
      place.drop();
      text.drop();
      // Who has written or moved since would write over what comes back.
      const isUntouched = now.empty === caret.empty && now.head === place.from && !text.isGone;
      if (this.currState !== saved || !isUntouched) return;
      if (whole && view.state.doc.eq(doc)) {
        view.dispatch(view.state.tr.setSelection(whole.getBookmark().resolve(view.state.doc)));
        return;
      }
      const [start, end] = anchor < head ? [text.from, text.to] : [text.to, text.from];
      this.mediator.execCommand('selection', { anchor: start, head: end, type });
    }, value?.time || 500);
    return true;
  }
}
