import type { Node } from 'prosemirror-model';
import { Plugin, PluginKey } from 'prosemirror-state';
import { isInGroup } from '../../base/document/findNodes';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { allResourcePositions } from '../../base/resources/resourceInsertion';

/** Whether a change touched resources: most are typing, which is no reason to look through the note. */
function touchesResources(before: Node, after: Node): boolean {
  const most = Math.min(before.childCount, after.childCount);
  let start = 0;
  while (start < most && before.child(start) === after.child(start)) start++;
  let end = 0;
  const fromEnd = (doc: Node) => doc.child(doc.childCount - 1 - end);
  while (end < most - start && fromEnd(before) === fromEnd(after)) end++;
  return [before, after].some(doc => {
    for (let i = start; i < doc.childCount - end; i++) {
      const block = doc.child(i);
      if (isInGroup(block, 'resource')) return true;
      let found = false;
      block.descendants(node => {
        found ||= isInGroup(node, 'resource');
        return !found;
      });
      if (found) return true;
    }
    return false;
  });
}

/** Size and type of each resource of a shared note, for clients that show the note without its files. */
export function resourcesPlugin(): Plugin {
  return new Plugin({
    key: new PluginKey('resources'),
    view: () => ({
      update({ state }, before) {
        const sync = pluginKeys.ySync.getState(state);
        // A part of the document says nothing about the resources of the rest.
        const isWhole = sync?.binding && !sync.deferredRendering && !sync.snapshot && !sync.prevSnapshot;
        if (!isWhole) return;
        const isNew = !pluginKeys.ySync.getState(before)?.binding;
        if (!isNew && (before.doc === state.doc || !touchesResources(before.doc, state.doc))) return;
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
