/*
 * Keeps the drop cursor's position as plugin state, set through the `dropCursorKey` meta of a
 * transaction.
 */
import { Plugin } from 'prosemirror-state';
import { type DropCursorState, DropCursorView, dropCursorKey } from './DropCursorView';

export function dropCursorPlugin(): Plugin<DropCursorState> {
  return new Plugin<DropCursorState>({
    key: dropCursorKey,
    state: {
      init: () => ({ cursorPos: null }),
      apply(tr, state) {
        const news: { pos?: number | null } | undefined = tr.getMeta(dropCursorKey);
        // Null clears the position; without a `pos` the same state object stays.
        return typeof news?.pos === 'number' || news?.pos === null ? { cursorPos: news.pos } : state;
      },
    },
    view: view => new DropCursorView(view),
  });
}
