/*
 * Judges each transaction applied to the editor state and passes those that change the note, with
 * their source, to the notice that tells the host. The plugin's state is one ChangeTracker, made
 * from the first document; transactions hand it on untouched, and only a question or a reset moves
 * it.
 */
import { Plugin, type Transaction } from 'prosemirror-state';
import { platform } from '../../base/config/platform';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { isForcedRender, isNoChange, isUnshownChange, showsShared } from '../../base/editor/sharedMetas';
import { ChangeTracker } from './ChangeTracker';
import { type ChangeSource, changeNotice, tellChangesOf } from './changeNotice';

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    changes: ChangeTracker;
  }
}

/** What plugins add to a change belongs to it. */
const rootOf = (tr: Transaction): Transaction => tr.getMeta('appendedTransaction') ?? tr;

/**
 * The forced render is asked about first: a redraw may also carry the mark of a shared change, and
 * would otherwise count as an edit by others.
 */
function sourceOf(tr: Transaction): ChangeSource {
  if (isForcedRender(rootOf(tr))) return 'fromInitYDoc';
  return showsShared(tr) ? 'fromSyncYDoc' : 'fromLocalUser';
}

/** Tells the host that the note has changed and should be saved. */
export function changesPlugin(): Plugin<ChangeTracker> {
  return new Plugin<ChangeTracker>({
    key: pluginKeys.changes,
    view(view) {
      tellChangesOf(view);
      return {};
    },
    state: {
      init: (_config, { doc }) => new ChangeTracker(doc, platform.getClient()),
      apply(tr, tracker) {
        const isChange = tr.docChanged && !isNoChange(tr) && !isNoChange(rootOf(tr));
        if (isChange || isUnshownChange(tr)) changeNotice.note(sourceOf(tr));
        return tracker;
      },
    },
  });
}
