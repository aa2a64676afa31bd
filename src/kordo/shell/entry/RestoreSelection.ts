import { NodeSelection } from 'prosemirror-state';
import { parseJson } from '../../../common/text/parseJson';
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
    // Without a type, text that begins with a check box or a date would come back as that alone.
    const type = getEditorInstance()?.view?.state.selection instanceof NodeSelection ? undefined : 'text';
    this.currState = { anchor, head, type };
    this.mediator.execCommand('selection', { anchor, head: anchor, type });
    noteLives.current.setTimeout(() => {
      if (this.currState) this.mediator.execCommand('selection', this.currState);
    }, value?.time || 500);
    return true;
  }
}
