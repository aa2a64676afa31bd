/*
 * Offers the crypt command and its popover, whose code is imported only when the panel is loaded.
 */
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { cryptCommand } from './cryptCommand';

export const cryptFeature: EditorFeature = {
  commands: { crypt: cryptCommand },
  panels: {
    cryptPopover: {
      isShown: state => Boolean(state.cryptPopover.show),
      load: async () => (await import('./CryptPopover')).CryptPopover,
    },
  },
};
