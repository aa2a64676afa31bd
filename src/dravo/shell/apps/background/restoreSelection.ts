import { isRecord } from '../../../../common/data/isRecord';
import { noteLives } from '../../../base/editor/noteLives';
import type { BackgroundModule } from '../BackgroundApp';

let saved: unknown;

/** Takes a selection away for a moment, so that the host's own menu doesn't open over it. */
export const restoreSelection: BackgroundModule = {
  execCommand(value, mediator) {
    const answer = String(mediator.queryCommandValue('selection'));
    if (answer.startsWith('{')) {
      const { endNode, endOffset } = JSON.parse(answer);
      saved = JSON.parse(answer);
      const caret = { startNode: endNode, startOffset: endOffset, endNode, endOffset };
      mediator.execCommand('selection', caret);
      const time = Number(isRecord(value) && value.time) || 500;
      noteLives.current.setTimeout(() => mediator.execCommand('selection', saved), time);
    }
    return true;
  },
};
