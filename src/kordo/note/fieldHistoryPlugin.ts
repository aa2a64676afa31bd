import { Plugin } from 'prosemirror-state';
import type { HistoryDirection } from '../base/commands/stepNote';
import { startLate } from '../base/views/startLate';

let step: ((direction: HistoryDirection) => boolean) | undefined;

/** Goes back or on in the title, the form or the comment that one is writing. */
export const stepField = (direction: HistoryDirection): boolean => !!step?.(direction);

/** Keeps what is written beside the note's text. The browser's own steps would lead from there into the note. */
export const fieldHistoryPlugin = () =>
  new Plugin({
    view: () => ({
      destroy: startLate(async () => {
        const { followFields } = await import(/* webpackChunkName: 'components' */ './followFields');
        return () => {
          const followed = followFields();
          step = followed.step;
          return followed.end;
        };
      }),
    }),
  });
