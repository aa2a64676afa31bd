/*
 * Has BlockquoteView draw blockquote nodes and binds the editing keys to the container commands
 * made for that node type.
 */
import { keydownHandler } from 'prosemirror-keymap';
import { Plugin, PluginKey } from 'prosemirror-state';
import { containerKeys } from '../../../base/commands/containerKeys';
import { throttledKey } from '../../../base/commands/throttledKey';
import { BlockquoteView } from './BlockquoteView';

export function blockquotePlugin() {
  // A command that returns false leaves its key to the plugins after this one.
  const keys = containerKeys('blockquote');
  return new Plugin({
    key: new PluginKey('blockquote'),
    props: {
      nodeViews: {
        blockquote: (node, view, getPos, decorations) => new BlockquoteView(node, view, getPos, decorations),
      },
      handleKeyDown: keydownHandler({
        Backspace: keys.backspace,
        'Mod-Backspace': keys.backspace,
        Delete: keys.delete,
        Enter: throttledKey(keys.enter),
      }),
    },
  });
}
