/*
 * Registers encrypted text with the editor: the command, the inline view of a crypt node, the pass
 * phrase popover and the plugin that opens it. The views and the popover are loaded on demand,
 * while command and plugin are there from the start.
 */
import type { EditorFeature } from '../base/editor/EditorFeature';
import { BaseNodeView } from '../base/views/BaseNodeView';
import { lateComponent } from '../base/views/lateComponent';
import { cryptCommand } from './cryptCommand';
import { cryptPlugin } from './cryptPlugin';
import './crypt.css';

const CryptBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './CryptBlock')).CryptBlock,
);

/** Encrypted text. */
export const cryptFeature: EditorFeature = {
  commands: { crypt: cryptCommand },
  nodeViews: {
    crypt: (node, view, getPos, decorations) =>
      new BaseNodeView({
        node,
        view,
        getPos,
        decorations,
        component: CryptBlock,
        options: {
          inline: true,
          // A revealed text can have several lines and gets a block of its own; a locked one flows
          // with the words around it.
          containerUpdateHooks(dom, { attrs }) {
            dom.style.display = attrs.revealed ? 'block' : 'inline';
          },
        },
      }),
  },
  panels: {
    cryptPopover: {
      // Follows the store, which the plugin writes to, and not the editor's state.
      isShown: state => Boolean(state.cryptPopover.show),
      field: () => 'password',
      load: async () => (await import('./CryptPopover')).CryptPopover,
    },
  },
  plugins: () => [cryptPlugin()],
};
