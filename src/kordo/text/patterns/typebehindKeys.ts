/*
 * Binds Enter, Space and Tab, bare or with a single modifier, to commands that offer the text of
 * the key to the view's `triggerTypebehind` props. A command counts as handled once one of them
 * returns something truthy; otherwise the key goes on.
 */
import type { Command } from 'prosemirror-state';
import { platform } from '../../base/config/platform';

const trigger =
  (typed: string): Command =>
  (state, dispatch, view) => {
    if (!dispatch || !view) return false;
    return !!view.someProp('triggerTypebehind', handle => handle(state, dispatch, view, typed));
  };

const tab: Command = (state, dispatch, view) => {
  if (!platform.getIsAndroid() || !dispatch || !view) return trigger('    ')(state, dispatch, view);
  dispatch(state.tr.setStoredMarks(null));
  // The dispatch above has replaced the state, so it is read from the view again.
  return trigger('    ')(view.state, dispatch, view);
};

const alone = ['', 'Alt-', 'Ctrl-', 'Meta-', 'Shift-'];
const bind = (name: string, command: Command) =>
  Object.fromEntries(alone.map(modifier => [modifier + name, command]));

/** The keys after which patterns are looked for. */
export const typebehindKeys = (undoRule: Command): Record<string, Command> => ({
  Backspace: undoRule,
  ...bind('Enter', trigger('\n')),
  ...bind('Space', trigger(' ')),
  ...bind('Tab', trigger('    ')),
  Tab: tab,
});
