import type { Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, Selection, type Transaction } from 'prosemirror-state';
import { insertPoint } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../analytics/analyticsTracker';
import { insertBlock, textBelow } from '../blocks/insertBlock';
import { platform } from '../config/platform';
import { findDescendants, isInGroup, mapPosThrough } from '../document/findNodes';
import type { KeptRange } from '../document/keptRanges';
import { pluginKeys } from '../editor/pluginKeys';
import { hasRole } from '../schema/nodeRoles';
import { clearEditingMindmapModule } from '../store/actions';
import { dispatchToStore, editorStore } from '../store/editorStore';
import { storeSelectors } from '../store/storeSelectors';
import { stayInCell } from '../tables/stayInCell';
import { findAnyTable, findCellById } from '../tables/tableFinders';
import { SetAttrsStep } from '../views/SetAttrsStep';
import { belowPassage, belowPickedCell } from '../writer/placeBelow';
import { isAudioFile, isImageFile, isVideoFile } from './fileTypes';
import { ResourceManager, type ResourceRecord } from './ResourceManager';

/** What the view remembers between a request to the host and the resource that answers it. */
export interface ResourceView extends EditorView {
  /** Where a newly made mind map goes. */
  insertMindMapPos?: number;
  /** The table cell that waits for an attachment. */
  waitInsertResourceCellId?: string;
  /** Where files were dropped. */
  dropPlace?: KeptRange;
  /** What was selected then. */
  caretAtDrop?: KeptRange;
}

const copiedFields = `state hash filename mime filesize url src progress viewAsAttachment width height
  metaexist uploadstate`.split(/\s+/);

/** The attributes of a resource's node: only those that the record gives. */
export function resourceAttrs(record: Partial<ResourceRecord> = {}): Node['attrs'] {
  const { reference, mark, vqml } = record;
  const given = copiedFields.filter(name => record[name] !== undefined && record[name] !== null);
  const attrs: Record<string, unknown> = Object.fromEntries(given.map(name => [name, record[name]]));
  attrs.reference = reference || crypto.randomUUID();
  if (Array.isArray(mark)) attrs.marks = encodeURIComponent(JSON.stringify(mark));
  if (vqml) attrs.marks = vqml;
  return attrs;
}

/** `current` with what is given laid over it. Hosts write an empty text, too, for what they haven't. */
export function mergeAttrs(current: Node['attrs'], given: Node['attrs']): Node['attrs'] {
  const set = Object.entries(given).filter(([, value]) => (value ?? '') !== '');
  return { ...current, ...Object.fromEntries(set) };
}

export const allResourcePositions = ({ doc }: { doc: Node }): ResolvedPos[] =>
  findDescendants(doc, node => isInGroup(node, 'resource'));

/** The nodes that show a resource. Only the first key that the record has decides. */
export function matching(
  state: EditorState,
  { reference, originalURL, hash }: Partial<ResourceRecord>,
): ResolvedPos[] {
  const [name, key] = reference
    ? ['reference', reference]
    : originalURL
      ? ['url', originalURL]
      : ['hash', hash];
  if (!key) return [];
  // The host tells of hundreds at once: to resolve the place of each for each takes seconds.
  return findDescendants(state.doc, node => isInGroup(node, 'resource') && node.attrs[name] === key);
}

/** By which hash the note knows the resource: the host may be giving it another, or tell none. */
export function hashInNote(state: EditorState, record: ResourceRecord): string {
  const isKnownOtherwise = record.reference || record.originalURL;
  return (isKnownOtherwise && matching(state, record)[0]?.nodeAfter?.attrs.hash) || record.hash;
}

/** Keeps what the host has said, `state` being the note from before. */
export function registerResources(state: EditorState, records: ResourceRecord[]): void {
  for (const record of records)
    if (record.hash) ResourceManager.follow(hashInNote(state, record), record.hash);
  ResourceManager.setResourceList(records);
}

export function updateResourceNodes(
  _view: EditorView,
  tr: Transaction,
  state: EditorState,
  record: ResourceRecord,
  isMeant: (attrs: Node['attrs'], pos: number) => boolean = () => true,
): boolean {
  if (storeSelectors.isNoteShared() && record.displayname) record.filename = record.displayname;
  const { reference: _own, ...given } = resourceAttrs(record);
  const found = matching(state, record).filter(({ nodeAfter, pos }) => isMeant(nodeAfter!.attrs, pos));
  for (const { pos } of found) {
    const at = tr.mapping.map(pos);
    // An earlier record may have changed it in the same step.
    tr.step(new SetAttrsStep(at, mergeAttrs(tr.doc.nodeAt(at)?.attrs ?? {}, given)));
  }
  return found.length > 0;
}

export function removeResourceNodes(
  _view: EditorView,
  tr: Transaction,
  state: EditorState,
  record: ResourceRecord,
): boolean {
  const found = matching(state, record);
  for (const { pos } of found) {
    const at = tr.mapping.map(pos);
    tr.delete(at, at + 1);
  }
  stayInCell(tr, state);
  return found.length > 0;
}

function createNode({ schema }: EditorState, record: ResourceRecord): Node {
  Object.assign(record, { metaexist: true, uploadstate: 'uploading', state: 'loaded' });
  const { mime, filename } = record;
  const { image, audio, video, file } = schema.nodes;
  const attrs = resourceAttrs(record);
  if (isImageFile(mime, filename)) return image.create(attrs);
  if (isAudioFile(mime, filename)) return audio.create(attrs);
  if (!isVideoFile(mime, filename)) return file.create(attrs);
  analyticsHelper('video_insert_block_native_suc', 'note_editor_block');
  return video.create(attrs);
}

/** Inside the end of the cell that waits for an attachment; below the table once that cell is gone. */
function waitingCell(view: ResourceView, { doc, selection }: EditorState): number | undefined {
  const id = view.waitInsertResourceCellId;
  if (!id) return;
  const cell = findCellById(doc, id);
  if (cell !== undefined) return cell + doc.nodeAt(cell)!.nodeSize - 1;
  const table = findAnyTable(selection.$from);
  return table ? table.pos + table.node.nodeSize : undefined;
}

/** Where files were dropped, as far as that place still stands. */
export const dropPoint = ({ dropPlace }: ResourceView): number | undefined =>
  dropPlace && !dropPlace.isGone ? dropPlace.from : undefined;

/** Right behind the last file, when the text below it is a list's: the next one would part that once more. */
function aboveParted({ selection, doc }: Transaction): number | undefined {
  const { $from } = selection;
  let { depth } = $from;
  while (depth > 1 && !$from.index(depth - 1)) depth--;
  const pos = depth < $from.depth ? $from.before(depth) : 0;
  const last = doc.resolve(pos).nodeBefore;
  return last && isInGroup(last, 'resource') ? pos : undefined;
}

/**
 * In a line, and right below an empty one, a dropped file goes where it goes at a caret: above a line that begins there, and
 * in the place of an empty one. At the edge of a list, box or table it stays outside of that, and leaves it whole.
 */
function placeOrCaret(tr: Transaction, $place: ResolvedPos, file: Node): number | undefined {
  const { pos, parent, nodeBefore } = $place;
  const isBelowEmpty = hasRole(nodeBefore, 'line') && !nodeBefore!.childCount;
  const isInText = parent.isTextblock || isBelowEmpty;
  const place =
    belowPassage($place) ??
    belowPickedCell($place, file) ??
    (isInText ? null : insertPoint(tr.doc, pos, file.type));
  if (place === null) tr.setSelection(Selection.near($place, isBelowEmpty ? -1 : 1));
  return place ?? undefined;
}

const isPosition = (pos: unknown): pos is number =>
  typeof pos === 'number' && Number.isInteger(pos) && pos >= 0;

/** Shows a resource in the note. The registry then takes over what is written into the record here. */
export function insertResourceNode(
  view: ResourceView,
  tr: Transaction,
  state: EditorState,
  record: ResourceRecord,
  position: number | null = null,
  multiple = false,
): true {
  const node = createNode(state, record);
  const cell = waitingCell(view, state);
  const given = isPosition(position) ? position : dropPoint(view);
  // Several files go one behind the other, from there on.
  const isNext = multiple && tr.docChanged;
  let place = cell ?? (isNext ? undefined : given);
  if (place !== undefined) {
    const $place = mapPosThrough(tr, place);
    place = cell === undefined ? placeOrCaret(tr, $place, node) : $place.pos;
  } else if (isNext) place = aboveParted(tr);
  const $after = insertBlock(tr, state, node, place);
  const below = textBelow(tr, $after, platform.getIsMobile());
  if (storeSelectors.isNoteShared()) tr.setMeta(pluginKeys.comment, { ignoreSelectionChange: true });
  if (cell === undefined) tr.setSelection(below);
  return true;
}

/** The identifiers of a mind map's nodes, in either form of its markup. */
const nodesIn = (markup: unknown): string[] =>
  [...`${markup}`.matchAll(/("|%22)id\1(?::|%3A)(?:\s|%20)*\1([\w-]+)/gi)].map(([, , id]) => id);

/** Who opened a map may have closed it as it was, and made another. All maps may name their root alike. */
function isAnotherMap(opened: unknown, given: unknown): boolean {
  const [before, after] = [nodesIn(opened), new Set(nodesIn(given))];
  return before.length > 1 && before.filter(id => after.has(id)).length < 2;
}

/** A copy that was dragged off the map has its reference. Only the one that was opened is meant; others get their own. */
function updateOpenedMap(
  view: ResourceView,
  tr: Transaction,
  state: EditorState,
  record: ResourceRecord,
  opened: number,
): boolean {
  for (const { pos } of matching(state, record))
    if (pos !== opened) tr.setNodeAttribute(tr.mapping.map(pos), 'reference', crypto.randomUUID());
  return updateResourceNodes(view, tr, state, record, (_, pos) => pos === opened);
}

/** A mind map comes as a picture with its markup: a new one, or one that was edited. */
export function insertMindMapImage(
  view: ResourceView,
  tr: Transaction,
  state: EditorState,
  record: ResourceRecord,
): boolean {
  const { place, reference } = editorStore.getState().popoverMenu.editingMindmapModule;
  const opened = place && !place.isGone ? state.doc.nodeAt(place.from) : null;
  if (record.reference) {
    if (place && opened && reference === record.reference) {
      // Cut and pasted elsewhere meanwhile, it has another.
      record.reference = opened.attrs.reference;
      // The next one without a reference is a new map.
      dispatchToStore(clearEditingMindmapModule());
      return updateOpenedMap(view, tr, state, record, place.from);
    }
    return updateResourceNodes(view, tr, state, record);
  }
  if (isPosition(view.insertMindMapPos)) {
    return insertResourceNode(view, tr, state, record, view.insertMindMapPos);
  }
  const { selection } = state;
  if (place) {
    dispatchToStore(clearEditingMindmapModule());
    const { marks, comment } = opened?.attrs ?? {};
    if (opened?.type.name === 'image' && marks && !isAnotherMap(marks, record.vqml)) {
      // The writer may be elsewhere by now, and goes on there. Comments on the map stay on it.
      const { type, attrs } = createNode(state, record);
      tr.replaceWith(place.from, place.to, type.create({ ...attrs, comment }));
      return true;
    }
  }
  // It was drawn elsewhere, and may come late or twice: what is selected by then stays.
  if (!selection.empty) {
    const { $to } = selection;
    if (!$to.parent.inlineContent) return insertResourceNode(view, tr, state, record, $to.pos);
    tr.setSelection(Selection.near($to));
  }
  return insertResourceNode(view, tr, state, record);
}
