/*
 * Formats the note on request, unless it can't be edited, and gives the host the list of its
 * paragraphs as a value.
 */
import type { CommandModule } from '../../base/commands/commandModule';
import { tidying } from './tidying.carried';

export const aiFormatResultCommand: CommandModule = {
  execCommand({ dispatch, view }) {
    if (!view.editable) return false;
    if (dispatch) tidying().tidyNote(view, dispatch);
    return true;
  },
};

export const aiFormatRequestCommand: CommandModule = {
  queryCommandValue: ({ state }) => tidying().listParagraphs(state),
};
