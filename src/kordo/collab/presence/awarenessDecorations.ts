/*
 * Turns the awareness states of the other participants into decorations, and hands those that need
 * a caret to the coordinator. A state's relative cursor is resolved against the shared document,
 * mapped through `unwritten` to the editor's document and clamped; its type then decides between a
 * frame, a tint and a caret. Frames and tints are returned at once, whereas a caret's position is
 * only passed on to be measured later. `drawn.seen` carries the client ids from one run to the
 * next, so a run has side effects and belongs to the state the editor is about to show.
 */
import type { Node, ResolvedPos } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import { TableMap } from 'prosemirror-tables';
import { Mapping } from 'prosemirror-transform';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { createRelativePositionFromJSON } from 'yjs';
import { getLogger } from '../../../common/log/loggers';
import {
  type AwarenessDetail,
  AwarenessInfoType,
  type AwarenessRecord,
} from '../../base/document/decorationAwareness';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showsVersion } from '../../base/editor/sharedMetas';
import { hasRole } from '../../base/schema/nodeRoles';
import { findDataCell } from '../../base/tables/tableFinders';
import { getTableCellRect } from '../../base/tables/tableSelection';
import { type PositionSource, toEditorPosition } from '../binding/relativePositionMapping';
import type { YSyncState } from '../binding/ySyncPlugin';
import type { AwarenessController } from '../socket/AwarenessController';
import type { RemoteCursorCoordinator } from './RemoteCursorCoordinator';

const log = getLogger('remoteCursor');

/**
 * Written from two places: the plugin's view sets `coordinator`, and each drawing run with a
 * binding replaces `seen`. The editor state is built before the view, so the first run finds no
 * coordinator and leaves carets out.
 */
export interface DrawnCursors {
  coordinator?: RemoteCursorCoordinator;
  /** The clients that were there last time. */
  seen: Set<number>;
}

/** Where a collaborator's published caret is in this editor's document. */
export function editorCursorOf(
  binding: PositionSource,
  { cursor }: AwarenessRecord,
): { anchor: number; head: number } | null {
  // A withdrawn cursor is null and a faulty one can be anything. Both end up without `anchor` and
  // `head` here instead of throwing, so a cursor sent as a plain string also gives null.
  const { anchor, head } = (cursor ?? {}) as { anchor?: unknown; head?: unknown };
  if (!anchor || !head) return null;
  const resolve = (position: unknown) =>
    toEditorPosition(binding.doc, binding.type, createRelativePositionFromJSON(position), binding.mapping);
  const [from, to] = [resolve(anchor), resolve(head)];
  // Compared with null and not by truthiness, because 0 is a valid position.
  return from === null || to === null ? null : { anchor: from, head: to };
}

/** The participant as a name and a colour that can be drawn, whatever was sent. */
function identityOf(state: AwarenessRecord, colorOf: (userDeviceID: string) => string) {
  // Repairs are made in the record itself, so the frames, whose spec carries this record or a
  // shallow copy of it, hold the same name and colour as the caret.
  if (typeof state.user !== 'object' || !state.user) state.user = {};
  const { user } = state;
  // The colour is put into style strings, so nothing but a six-digit hex value gets through. The
  // exact length matters too: `show` appends two more digits for the alpha value.
  if (typeof user.color !== 'string' || !/^#[\da-f]{6}$/i.test(user.color))
    user.color = colorOf(String(user.userDeviceID));
  if (typeof user.name !== 'string') user.name = '';
  return { color: user.color!, name: user.name! };
}

/**
 * Works on a copy, since `show` reads the type of the received record, which has to remain TEXT
 * for the next run.
 */
const asNode = (state: AwarenessRecord, detail: AwarenessDetail | null = null): AwarenessRecord => ({
  ...state,
  localAwarenessInfo: { type: AwarenessInfoType.NODE, detail },
});

/**
 * Right and bottom are exclusive: two rows of two cells give 0, 0, 2, 2.
 */
function wholeTable(table: Node) {
  const { width, height } = TableMap.get(table);
  return { rect: { left: 0, top: 0, right: width, bottom: height } };
}

/**
 * The record travels in the spec, where whoever draws the block can read which part of it is
 * selected.
 */
const around = (pos: number, node: Node, awareness: AwarenessRecord, attrs = {}) =>
  Decoration.node(pos, pos + node.nodeSize, attrs, { awareness });

/** Frames around the blocks that a text selection covers. */
function coveredBlocks(doc: Node, from: number, to: number, state: AwarenessRecord): Decoration[] {
  const found: Decoration[] = [];
  // The slice may begin with a cut block, which `openStart` makes up for. From 2 in a first
  // paragraph of size 9, the cut copy has size 8 and `openStart` is 1, so the next block is placed
  // at 2 - 1 + 8 = 9, where it really begins.
  const { content, openStart } = doc.slice(from, to);
  content.forEach((node, offset) => {
    const pos = from - openStart + offset;
    // A block that is only partly covered has a smaller copy in the slice than in the document. In
    // the example above, size 8 is compared with the text of size 7 at position 1, and no frame is
    // made.
    if (node.isText || doc.nodeAt(pos)?.nodeSize !== node.nodeSize) return;
    const isTable = hasRole(node, 'table');
    found.push(around(pos, node, asNode(state, isTable ? wholeTable(node) : null)));
  });
  return found;
}

/** The block that shows the caret itself; nothing where a caret is drawn. */
function blockWithCaret($head: ResolvedPos, isCaret: boolean, state: AwarenessRecord) {
  // The frame goes around the whole table, and `rect` tells which cell the caret is in.
  const cell = findDataCell($head);
  if (cell) {
    const { tableInfo, rect } = getTableCellRect($head.doc.resolve(cell.pos));
    return [around(tableInfo.pos, tableInfo.node, asNode(state, { rect }))];
  }
  // An empty array and null differ for the caller: both add no frame, but an empty array also
  // takes the caret away, while null asks for one.
  if ($head.parent.type.name === 'codeblock') return [];
  const next = $head.nodeAfter;
  if (isCaret && next?.type.name === 'fallback') return [around($head.pos, next, asNode(state))];
  return null;
}

/** Shows where the others are. `unwritten` leads from the shared document to what the editor holds by now. */
export function awarenessDecorations(
  editorState: EditorState,
  controller: AwarenessController,
  colorOf: (userDeviceID: string) => string,
  force: boolean,
  drawn: DrawnCursors,
  unwritten = new Mapping(),
): DecorationSet {
  const sync: YSyncState | undefined = pluginKeys.ySync.getState(editorState);
  if (!sync?.binding) return DecorationSet.empty;
  const { coordinator, seen } = drawn;
  // Nobody is in an older version.
  const states: ReturnType<typeof controller.getStates> = showsVersion(editorState)
    ? new Map()
    : controller.getStates();
  // With an older version on screen `states` is empty, so this takes away the carets of all who
  // were seen before.
  for (const id of seen) if (!states.has(id)) coordinator?.remove(id);
  drawn.seen = new Set(states.keys());

  const { doc } = editorState;
  // The last position inside the final block. For a single paragraph "one" the size is 5 and this
  // is 4, the end of its text.
  const last = Math.max(doc.content.size - 1, 0);
  const decorations: Decoration[] = [];
  for (const [id, state] of states) {
    if (id === sync.doc.clientID) continue;
    // Caught for each participant separately, so that one malformed state costs only its own
    // marks.
    try {
      decorations.push(...show(id, state));
    } catch (error) {
      log.error('A collaborator could not be shown:', error instanceof Error ? error.name : typeof error);
    }
  }
  return DecorationSet.create(doc, decorations);

  /** Who is at the end of a line stays in that, whatever comes below it. */
  function placeNow(pos: number): number {
    // The two differ where something was inserted exactly at `pos`. Within one line the place
    // after the new text is taken; a split leaves them in different parents. Splitting at 16, the
    // end of a line, gives 18 behind and 16 before, and 16 is chosen.
    const behind = unwritten.map(pos);
    const before = unwritten.map(pos, -1);
    if (behind === before || doc.resolve(behind).sameParent(doc.resolve(before))) return behind;
    // `pos` counts in the document that `unwritten` starts from, so the end of the line is looked
    // up there and not in `doc`.
    const { parent, parentOffset } = sync!.binding!.syncedDoc!.resolve(pos);
    return parentOffset === parent.content.size ? before : behind;
  }

  function show(id: number, state: AwarenessRecord): Decoration[] {
    const found = editorCursorOf(sync!.binding!, state);
    if (!found || !state.localAwarenessInfo) {
      coordinator?.remove(id);
      return [];
    }
    const { color, name } = identityOf(state, colorOf);
    // Mapped first and clamped afterwards, since `last` belongs to the editor's present document.
    const [anchor, head] = [found.anchor, found.head].map(pos => Math.min(placeNow(pos), last));
    const [from, to] = [Math.min(anchor, head), Math.max(anchor, head)];
    const { type } = state.localAwarenessInfo;
    if (type === AwarenessInfoType.NODE || type === AwarenessInfoType.MENU) {
      coordinator?.remove(id);
      const node = doc.nodeAt(from);
      const frame = {
        class: 'awareness_nodeSelection',
        style: `--awareness-color: ${color}`,
        'data-awareness-name': name,
      };
      return node && !node.isText ? [around(from, node, state, frame)] : [];
    }
    if (type !== AwarenessInfoType.TEXT) {
      // A null type is a regular message and is passed over silently; other unknown types are
      // logged.
      coordinator?.remove(id);
      // Some selections are neither text nor a block.
      if (type !== null) log.error('unhandled awareness type!');
      return [];
    }
    const block = blockWithCaret(doc.resolve(head), anchor === head, state);
    // A participant has either a block that stands for the caret or a measured caret, so moving
    // into a table cell removes the caret drawn before.
    if (block) coordinator?.remove(id);
    else coordinator?.setAwarenessDataIfNeeded(id, anchor, head, color, name, force);
    const tint = Decoration.inline(
      from,
      to,
      { nodeName: 'span', class: 'awareness-inline', style: `background-color: ${color}70` },
      { inclusiveStart: false, inclusiveEnd: true },
    );
    return [...coveredBlocks(doc, from, to, state), ...(block ?? []), tint];
  }
}
