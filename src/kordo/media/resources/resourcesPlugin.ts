import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isInGroup } from '../../base/document/findNodes';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asResourceUpdate, asUpkeep, showsShared } from '../../base/editor/sharedMetas';
import { ResourceManager, type ResourceRecord } from '../../base/resources/ResourceManager';
import { allResourcePositions, updateResourceNodes } from '../../base/resources/resourceInsertion';
import type { BlockPlace } from '../../base/views/blockActions';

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

interface MissedUpdate {
  record: ResourceRecord;
  whenDone?: () => void;
}

/** What the host or a writer has said of resources that the note didn't hold just then. */
let missed: MissedUpdate[] = [];

/** A file that was undone or cut while the host stored it comes back as what it is by then. */
export function keepMissedUpdates(
  view: EditorView,
  state: EditorState,
  records: ResourceRecord[],
  whenDone?: () => void,
): void {
  if (!missed.length)
    noteLives.current.onEnd(() => {
      missed = [];
    });
  const isMissed = (record: ResourceRecord) => !updateResourceNodes(view, state.tr, state, record);
  missed.push(...records.filter(isMissed).map(record => ({ record, whenDone })));
}

/**
 * Somebody was writing in a resource's block when another moved that, or took it away: the text goes to where the
 * resource is now, or comes back with it.
 */
export function changeMovedResource(
  { view }: BlockPlace,
  shown: Node,
  change: Partial<ResourceRecord>,
  whenDone?: () => void,
): void {
  if (!view.editable) return;
  const { reference, hash } = shown.attrs;
  noteLives.current.setTimeout(() => {
    const { state } = view;
    const { tr } = state;
    if (updateResourceNodes(view, tr, state, { ...change, reference, hash })) {
      view.dispatch(tr);
      whenDone?.();
    } else keepMissedUpdates(view, state, [{ ...change, hash }], whenDone);
  });
}

function withMissedUpdates(view: EditorView, state: EditorState): Transaction | undefined {
  const { tr } = state;
  const found = missed.filter(({ record }) => updateResourceNodes(view, tr, state, record));
  if (!found.length) return;
  missed = missed.filter(update => !found.includes(update));
  ResourceManager.setResourceList(found.map(({ record }) => record));
  for (const { whenDone } of found) if (whenDone) noteLives.current.setTimeout(whenDone);
  return asUpkeep(asResourceUpdate(tr));
}

/**
 * Brings files that come back into the note up to date. In a shared note it also keeps the size and type of
 * each, for clients that show the note without its files.
 */
export function resourcesPlugin(): Plugin {
  let view: EditorView;
  return new Plugin({
    key: new PluginKey('resources'),
    appendTransaction(transactions, before, state) {
      if (!missed.length || before.doc === state.doc || !touchesResources(before.doc, state.doc)) return;
      if (!transactions.some(showsShared)) return withMissedUpdates(view, state);
      // What is added to a change that comes from the shared note stays on this page.
      noteLives.current.setTimeout(() => {
        const tr = withMissedUpdates(view, view.state);
        if (tr) view.dispatch(tr);
      });
    },
    view: editorView => {
      view = editorView;
      return {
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
      };
    },
  });
}
