import { isHistoryTransaction } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isAppended } from '../../base/commands/undoSteps';
import { changedBlocks } from '../../base/document/changedBlocks';
import { isInGroup } from '../../base/document/findNodes';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asResourceUpdate, asUpkeep } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import { ResourceManager, type ResourceRecord } from '../../base/resources/ResourceManager';
import {
  allResourcePositions,
  matching,
  registerResources,
  resourceAttrs,
  updateResourceNodes,
} from '../../base/resources/resourceInsertion';
import { type BlockPlace, changeAttrs } from '../../base/views/blockActions';

type Attrs = Node['attrs'];

interface ChangedResources {
  gone: Set<Attrs>;
  come: Set<Attrs>;
}

/** The resources in what a change touched, by their attributes. Most changes are typing, and touch none. */
function changedResources(before: Node, after: Node): ChangedResources {
  if (before === after) return { gone: new Set(), come: new Set() };
  const { olds, news } = changedBlocks(before, after);
  if (olds.length === 1 && news.length === 1 && olds[0].childCount && news[0].childCount)
    return changedResources(olds[0], news[0]);
  const resourcesIn = (nodes: readonly Node[]) => {
    const found = new Set<Attrs>();
    const look = (node: Node) => void (isInGroup(node, 'resource') && found.add(node.attrs));
    for (const node of nodes) {
      look(node);
      node.descendants(look);
    }
    return found;
  };
  return { gone: resourcesIn(olds), come: resourcesIn(news) };
}

/** What each copy of a file is called in a shared note, which makes its attributes anew when it comes back. */
const named = (resources: Set<Attrs>) =>
  new Map([...resources].map(attrs => [`${attrs.reference} ${attrs.hash}`, attrs]));

/** What the host has said of a resource no longer counts where a writer, undo or another client has changed that. */
function overtakeHost(before: Attrs, now: Attrs): void {
  const said = resourceAttrs(ResourceManager.getResource(now.hash) ?? {});
  const isOther = (name: string) => now[name] !== before[name] && now[name] !== said[name];
  ResourceManager.overtake(now.hash, {
    // Stored notes and copies hold all but the name.
    ...(isOther('filename') && { filename: now.filename }),
    ...(isOther('marks') && { mark: undefined, vqml: undefined, marks: undefined }),
    ...(isOther('width') && { width: undefined }),
    ...(isOther('height') && { height: undefined }),
  });
}

interface Update {
  record: ResourceRecord;
  /** The note held no such resource just then. */
  isMissed: boolean;
  /** Of what a writer has changed. */
  whenDone?: () => void;
}

/** What the host or a writer has said of the note's resources. */
let updates: Update[] = [];

/** How much of that was said when a resource left the note. Undo and redo bring it back with the same attributes. */
const saidBefore = new WeakMap<Attrs, number>();

/** A file that was undone or cut while the host stored it comes back as what it is by then, and so does each copy. */
export function keepUpdates(state: EditorState, records: ResourceRecord[], whenDone?: () => void): void {
  if (!updates.length && records.length)
    noteLives.current.onEnd(() => {
      updates = [];
    });
  const isMissed = (record: ResourceRecord) => !matching(state, record).length;
  updates.push(...records.map(record => ({ record, whenDone, isMissed: isMissed(record) })));
}

/**
 * Somebody was writing in a resource's block when another moved that, or took it away: the text goes to where the
 * resource is now, or comes back with it.
 */
export function changeMovedResource(
  { view }: BlockPlace,
  shown: Node,
  change: Partial<ResourceRecord>,
  whenDone = () => {},
): void {
  if (!view.editable) return;
  const { reference, hash } = shown.attrs;
  noteLives.current.setTimeout(() => {
    const { state } = view;
    const { tr } = state;
    const { reference: _own, ...given } = resourceAttrs(change);
    for (const { pos } of matching(state, { reference, hash })) changeAttrs(tr, pos, given);
    if (tr.docChanged) {
      view.dispatch(tr);
      whenDone();
    } else keepUpdates(state, [{ ...change, hash }], whenDone);
  });
}

function bringUpToDate(view: EditorView, come: Set<Attrs>): void {
  const { state } = view;
  const { tr } = state;
  const since = Math.min(...[...come].map(attrs => saidBefore.get(attrs) ?? updates.length));
  const found = updates.filter(
    ({ record, isMissed }, index) =>
      (isMissed || index >= since) &&
      updateResourceNodes(view, tr, state, record, attrs => {
        const said = saidBefore.get(attrs);
        return said === undefined ? isMissed : index >= said;
      }),
  );
  if (!found.length) return;
  const missed = found.filter(({ isMissed }) => isMissed);
  registerResources(
    state,
    missed.filter(({ whenDone }) => !whenDone).map(({ record }) => record),
  );
  for (const update of missed) {
    update.isMissed = false;
    if (update.whenDone) noteLives.current.setTimeout(update.whenDone);
  }
  view.dispatch(asUpkeep(asResourceUpdate(tr)));
}

/** The host has heard of the new name from who gave it, but not that this was taken back. */
function tellName({ filename }: Attrs, attrs: Attrs): void {
  const { hash, url, filename: newname } = attrs;
  // A file that was moved comes back with the name from before: what the host has called it since is put back, too.
  const since = updates.slice(saidBefore.get(attrs) ?? updates.length);
  if (!newname || newname === filename || since.some(({ record }) => record.filename === filename)) return;
  HostNotifier.send('rename', { hash, url, newname });
}

/**
 * Brings files that come back into the note up to date. In a shared note it also keeps the size and type of
 * each, for clients that show the note without its files.
 */
export function resourcesPlugin(): Plugin<boolean> {
  /** How much was said when each left a shared note. */
  const leftAt = new Map<string, number>();
  const key = new PluginKey<boolean>('resources');
  return new Plugin<boolean>({
    key,
    /** Whether the last change was a step back or on. */
    state: {
      init: () => false,
      apply: (tr, isStep) => (isAppended(tr) ? isStep : isHistoryTransaction(tr)),
    },
    view: view => ({
      update({ state }, before) {
        const { gone, come } = changedResources(before.doc, state.doc);
        for (const attrs of gone) if (!saidBefore.has(attrs)) saidBefore.set(attrs, updates.length);
        const [leaving, coming] = [named(gone), named(come)];
        const isStep = key.getState(state) || pluginKeys.yUndo.getState(state)?.undoManager.isTakingBack;
        for (const [name, attrs] of coming) {
          const left = leaving.get(name);
          if (left) overtakeHost(left, attrs);
          if (left && isStep) tellName(left, attrs);
        }
        const sync = pluginKeys.ySync.getState(state);
        if (sync?.binding && (gone.size || come.size)) {
          for (const name of leaving.keys()) if (!coming.has(name)) leftAt.set(name, updates.length);
          for (const [name, attrs] of coming) {
            const said = leftAt.get(name);
            if (said !== undefined && !leaving.has(name)) saidBefore.set(attrs, said);
          }
        }
        if (updates.length && come.size) {
          // The shared note takes in the change first, which can be undone.
          if (sync?.binding) noteLives.current.setTimeout(() => bringUpToDate(view, come));
          else bringUpToDate(view, come);
        }
        // A part of the document says nothing about the resources of the rest.
        const isWhole = sync?.binding && !sync.deferredRendering && !sync.snapshot && !sync.prevSnapshot;
        if (!isWhole) return;
        const isNew = !pluginKeys.ySync.getState(before)?.binding;
        if (!isNew && !gone.size && !come.size) return;
        const shared = sync.doc.getMap('resource-meta');
        const nodes = allResourcePositions(state).map(({ nodeAfter }) => nodeAfter!.attrs);
        const hashes = new Set(nodes.map(({ hash }) => hash));
        const added = nodes.filter(({ hash }) => hash && !shared.has(hash));
        const unused = [...shared.keys()].filter(hash => !hashes.has(hash));
        if (!added.length && !unused.length) return;
        sync.doc.transact(() => {
          for (const { hash, filesize, mime } of added)
            if (!shared.has(hash)) shared.set(hash, { filesize, mime });
          for (const hash of unused) shared.delete(hash);
        });
      },
    }),
  });
}
