/*
 * Metas wait in one map shared by all views until a timer, started by the first call, dispatches
 * them; a later value under the same name replaces the earlier one.
 */
import type { PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

type MetaName = string | PluginKey;

let queued: Map<EditorView, Map<MetaName, unknown>> | undefined;

/** Gives each view one transaction with all that is told of it in one turn. */
export function queueMeta(view: EditorView, name: MetaName, value: unknown): void {
  if (!queued) {
    queued = new Map();
    setTimeout(() => {
      const views = queued ?? new Map();
      // Emptied before the dispatches, so that a call made during one starts a new map and timer.
      queued = undefined;
      for (const [target, metas] of views) {
        if (target.isDestroyed) continue;
        const { tr } = target.state;
        for (const [key, meta] of metas) tr.setMeta(key, meta);
        target.dispatch(tr);
      }
    });
  }
  const metas = queued.get(view) ?? new Map<MetaName, unknown>();
  queued.set(view, metas.set(name, value));
}
