import { Plugin, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isForcedRender, showsShared } from '../../base/editor/sharedMetas';
import { ChangeTracker } from './ChangeTracker';
import { type ChangeSource, changeBurst } from './changeBurst';

function sourceOf(tr: Transaction): ChangeSource {
  // What plugins add to such a drawing belongs to it.
  if (isForcedRender(tr.getMeta('appendedTransaction') ?? tr)) return 'fromInitYDoc';
  return showsShared(tr) ? 'fromSyncYDoc' : 'fromLocalUser';
}

/** Tells the host that the note has changed and should be saved. */
export function changesPlugin(): Plugin<ChangeTracker> {
  let view: EditorView | undefined;
  const isEmpty = () => {
    const doc = view?.state.doc;
    return doc?.childCount === 1 && !doc.firstChild?.childCount;
  };
  return new Plugin<ChangeTracker>({
    key: pluginKeys.changes,
    view(created) {
      view = created;
      return {};
    },
    state: {
      init: (_config, { doc }) => new ChangeTracker(doc, platform.getClient()),
      apply(tr, tracker) {
        const meta = tr.getMeta(pluginKeys.changes);
        if (tr.docChanged && !meta?.ignoreChanged) changeBurst.note(sourceOf(tr), isEmpty);
        else if (meta === 'reset') changeBurst.cancel();
        return tracker;
      },
    },
  });
}
