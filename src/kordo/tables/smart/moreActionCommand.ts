import type { CommandModule } from '../../base/commands/commandModule';
import { tableAfter } from '../commands/smartTableCommands';
import { phoneSheets } from './smartInterface';

/** The host's button of a smart table opens the sheet of what can be done with it. */
export const moreActionCommand: CommandModule<{ pos?: number }> = {
  execCommand({ value, state, dispatch, view }) {
    const table = tableAfter(state.doc, value?.pos);
    if (!dispatch || !table) return false;
    phoneSheets.use(sheets => sheets.showEditTableSheet(view, table.pos));
    return true;
  },
};
