import { parseJson } from '../../../common/text/parseJson';
import { noteLives } from '../../base/editor/noteLives';
import type { PageCommands } from '../../base/editor/pageCommands';

interface SavedSelection {
  anchor: number;
  head: number;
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
    this.currState = selection;
    this.mediator.execCommand('selection', { anchor, head: anchor });
    noteLives.current.setTimeout(() => {
      if (this.currState) this.mediator.execCommand('selection', this.currState);
    }, value?.time || 500);
    return true;
  }
}
