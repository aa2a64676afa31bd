import type { ResolvedPos } from 'prosemirror-model';
import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { addAnalyticsMeta } from '../../base/analytics/analyticsPlugin';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { noteLives } from '../../base/editor/noteLives';
import { asNoChange, asResourceUpdate } from '../../base/editor/sharedMetas';
import { frameTop, pageTop, scrollingWindow } from '../../base/geometry/scrollingWindow';
import { scrollToMovingPlace } from '../../base/geometry/scrollToMovingPlace';
import { collectResourceRecords } from '../../base/resources/collectResourceRecords';
import { getFileType } from '../../base/resources/fileTypes';
import { FileType } from '../../base/resources/fileTypeTables';
import { ResourceManager, type ResourceRecord } from '../../base/resources/ResourceManager';
import {
  dropPoint,
  hashInNote,
  insertMindMapImage,
  insertResourceNode,
  type ResourceView,
  registerResources,
  removeResourceNodes,
  updateResourceNodes,
} from '../../base/resources/resourceInsertion';
import { keepUpdates } from './resourcesPlugin';

interface ResourceAction extends ResourceRecord {
  action?: string;
}

const kinds: { [fileType: string]: string } = {
  [FileType.GENERIC_AUDIO]: 'audio',
  [FileType.GENERIC_PDF]: 'pdf',
  [FileType.GENERIC_IMAGE]: 'photo',
};

/** What is new of what the host says. */
function newsIn(state: EditorState, given: ResourceAction): ResourceAction {
  if (given?.action !== 'update') return { ...given };
  const hash = hashInNote(state, given);
  return ResourceManager.withoutRepeated({ ...given, hash: given.hash || hash }, hash);
}

/** Whether somebody has gone on elsewhere since files were dropped. */
function hasGoneOn({ state: { selection }, caretAtDrop }: ResourceView): boolean {
  return !!caretAtDrop && (caretAtDrop.from !== selection.from || caretAtDrop.to !== selection.to);
}

/** Carries out one record; false when it can't be. */
function carryOut(
  view: ResourceView,
  tr: Transaction,
  state: EditorState,
  record: ResourceAction,
  multiple: boolean,
): boolean {
  const { action, vqml, mime = '', filename = '', url = '' } = record;
  if (action === 'update') return updateResourceNodes(view, tr, state, record);
  if (action === 'delete') return removeResourceNodes(view, tr, state, record);
  if (action !== 'insert') return true;
  if (vqml) return insertMindMapImage(view, tr, state, record);
  insertResourceNode(view, tr, state, record, null, multiple);
  addAnalyticsMeta(tr, 'note-insert', kinds[getFileType(mime, filename, url)] ?? 'attachment');
  return true;
}

const changesInPlace = ({ action, vqml, reference }: ResourceAction) =>
  action === 'update' || (action === 'insert' && !!vqml && !!reference);

const isIn = ($pos: ResolvedPos, ...types: string[]) =>
  !!findAncestorPos($pos, node => types.includes(node.type.name));
const inTopParagraph = ({ depth, parent }: ResolvedPos) => depth === 1 && parent.type.name === 'p';

/** What was inserted stands right before the caret's line. It comes into view whole, or with its top. */
function showInserted(view: EditorView): void {
  const { $from } = view.state.selection;
  const end = $from.depth ? $from.before(1) : $from.pos;
  const node = view.state.doc.resolve(end).nodeBefore;
  const block = node && view.nodeDOM(end - node.nodeSize);
  if (!(block instanceof HTMLElement)) return;
  const page = scrollingWindow();
  const aim = () => {
    const { top, bottom } = block.getBoundingClientRect();
    const hidden = frameTop() + Math.min(bottom - page.innerHeight, top - pageTop());
    return block.isConnected ? page.scrollY + Math.max(hidden, 0) : undefined;
  };
  // The host tells right afterwards that the file is stored, which changes the note once more.
  noteLives.current.setTimeout(() => scrollToMovingPlace(view, aim, 'instant'));
}

/** Inserts what the host was asked for, and passes on what it says about the note's resources. */
export const resourcesCommand: CommandModule<ResourceAction | ResourceAction[]> = {
  execCommand({ value, state, dispatch, view }) {
    if (!dispatch) return true;
    const records = [value ?? []].flat().map(record => newsIn(state, record));
    const { tr } = state;
    const onlyInserts = records.length > 0 && records.every(({ action }) => action === 'insert');
    const run = (record: ResourceAction) => carryOut(view, tr, state, record, records.length > 1);
    const onlyUpdates = records.every(({ action }) => action === 'update');
    // Of files that are told of together, one that has left the note keeps nothing from the others.
    const carriedOut = onlyUpdates ? records.filter(run) : records.every(run) ? records : [];
    const isAll = carriedOut.length === records.length;
    if (!isAll && !carriedOut.length) {
      keepUpdates(state, records.filter(changesInPlace));
      return false;
    }
    const isBeside = onlyInserts && dropPoint(view) !== undefined && hasGoneOn(view);
    if (isBeside) tr.setSelection(state.selection.map(tr.doc, tr.mapping));
    registerResources(state, carriedOut);
    asResourceUpdate(tr);
    if (onlyUpdates) asNoChange(tr);
    // A mind map that changed in place is an update too: undo would bring back a picture that was replaced.
    if (records.every(changesInPlace)) tr.setMeta('addToHistory', false);
    const hidesKeyboard = onlyInserts && platform.getIsMobile();
    dispatch(tr);
    keepUpdates(state, records.filter(changesInPlace));
    if (records.some(({ action }) => action === 'insert')) {
      (view as ResourceView).insertMindMapPos = undefined;
      view.waitInsertResourceCellId = undefined;
    }
    // Only now: the page's caret follows the note's while that has the focus.
    if (hidesKeyboard) view.dom.blur();
    // The key that pasted a picture took the focus away.
    else if (onlyInserts && getSelection()?.anchorNode?.nodeName === 'VQ-TOOLS') view.focus();
    if (onlyInserts && !isBeside) showInserted(view);
    return isAll;
  },
  /** The resources that the note shows, as JSON text. */
  queryCommandValue: ({ state: { doc }, view }) =>
    JSON.stringify(
      collectResourceRecords(view, { $from: doc.resolve(0), $to: doc.resolve(doc.content.size) }),
    ),
  queryCommandEnabled({
    state: {
      selection: { $from, $to },
    },
  }) {
    if (inTopParagraph($from) && inTopParagraph($to)) return true;
    if (isIn($from, 'table') && isIn($to, 'table')) return true;
    return [$from, $to].every($pos => isIn($pos, 'smarttable') && isIn($pos, 'p'));
  },
};
