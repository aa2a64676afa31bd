import { keydownHandler } from 'prosemirror-keymap';
import type { EditorProps } from 'prosemirror-view';
import { containerKeys } from '../commands/containerKeys';
import { throttledKey } from '../commands/throttledKey';
import { BoxView } from '../views/BoxView';

/** What the plugin of every box has: its view, and the keys at its edges. */
export function boxProps(type: string, View = BoxView): Pick<EditorProps, 'nodeViews' | 'handleKeyDown'> {
  const keys = containerKeys(type);
  return {
    nodeViews: {
      [type]: (node, view, getPos, decorations) => new View(node, view, getPos, decorations).draw(),
    },
    handleKeyDown: keydownHandler({
      Backspace: keys.backspace,
      'Mod-Backspace': keys.backspace,
      Delete: keys.delete,
      Enter: throttledKey(keys.enter),
    }),
  };
}
