/*
 * Turns the kept picture of the selection on, or off when the value is exactly false, through a
 * transaction meta.
 */
import { closeHistory } from 'prosemirror-history';
import type { CommandModule } from '../../base/commands/commandModule';
import { withVirtualSelection } from './virtualCursorPlugin';

export const virtualSelectionCommand: CommandModule = {
  execCommand({ value, state: { tr }, dispatch }) {
    dispatch?.(withVirtualSelection(closeHistory(tr), value !== false));
    return true;
  },
};
