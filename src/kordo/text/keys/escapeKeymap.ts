/*
 * Lets Escape end format painting, by a transaction that carries only a cleared state.
 */
import type { Command } from 'prosemirror-state';
import { pluginKeys } from '../../base/editor/pluginKeys';

const stopPainting: Command = (state, dispatch) => {
  // An empty type counts as not painting: false leaves Escape to the handlers after this.
  if (!pluginKeys.formatPainter.getState(state)?.formatPainterType) return false;
  const stopped = { formatPainterType: '', storedMark: [], cmd: [] };
  dispatch?.(state.tr.setMeta(pluginKeys.formatPainter, stopped));
  return true;
};

export const escapeKeymap = (): Record<string, Command> => ({ Escape: stopPainting });
