import type { Mediator } from '../../../../common/host/mediator/Mediator';
import type { BackgroundModule } from '../BackgroundApp';

let mediator: Mediator;
let saved: unknown;

/** Takes a selection away for a moment, so that the host's own menu doesn't open over it. */
export const restoreSelection: BackgroundModule = {
  initialize(_, owner) {
    mediator = owner;
  },
  execCommand(value) {
    const answer = String(mediator.queryCommandValue('selection'));
    if (answer.startsWith('{')) {
      const { endNode, endOffset } = JSON.parse(answer);
      saved = JSON.parse(answer);
      const caret = { startNode: endNode, startOffset: endOffset, endNode, endOffset };
      mediator.execCommand('selection', caret);
      setTimeout(() => mediator.execCommand('selection', saved), value?.time || 500);
    }
    return true;
  },
};
