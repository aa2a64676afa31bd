import { Plugin } from 'prosemirror-state';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { allResourcePositions } from '../../base/resources/resourceNodes';

/** Size and type of each resource of a shared note, for clients that show the note without its files. */
export function resourceMetaPlugin(): Plugin {
  return new Plugin({
    view: () => ({
      update({ state }, before) {
        const sync = pluginKeys.ySync.getState(state);
        // A part of the document says nothing about the resources of the rest.
        const isWhole = sync?.binding && !sync.deferredRendering && !sync.snapshot && !sync.prevSnapshot;
        if (!isWhole || (before.doc === state.doc && pluginKeys.ySync.getState(before)?.binding)) return;
        const shared = sync.doc.getMap('resource-meta');
        const nodes = allResourcePositions(state).map(({ nodeAfter }) => nodeAfter!.attrs);
        const hashes = new Set(nodes.map(({ hash }) => hash));
        const added = nodes.filter(({ hash }) => hash && !shared.has(hash));
        const gone = [...shared.keys()].filter(hash => !hashes.has(hash));
        if (!added.length && !gone.length) return;
        sync.doc.transact(() => {
          for (const { hash, filesize, mime } of added)
            if (!shared.has(hash)) shared.set(hash, { filesize, mime });
          for (const hash of gone) shared.delete(hash);
        });
      },
    }),
  });
}
