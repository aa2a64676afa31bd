/*
 * Keeps this user's selection published in the awareness state and redraws the others' marks when
 * they, the document or the layout change. The plugin state holds the local cursor, the
 * decorations and the changes not yet in the shared document. After a transaction, `update` of the
 * view compares the states and calls `publish`, which turns the cursor into relative positions. In
 * the other direction, awareness and layout events are queued as metas, so that `apply` is the one
 * place after `init` where decorations are made. Both directions need the state of the ySync
 * plugin.
 */
import { AllSelection, type EditorState, NodeSelection, Plugin, type Selection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { Mapping } from 'prosemirror-transform';
import type { DecorationSet, EditorView } from 'prosemirror-view';
import { compareRelativePositions, createRelativePositionFromJSON, relativePositionToJSON } from 'yjs';
import { deepEqual } from '../../../common/data/deepEqual';
import { debounce } from '../../../common/timing/debounce';
import { AwarenessInfoType } from '../../base/document/decorationAwareness';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showsShared, showsVersion } from '../../base/editor/sharedMetas';
import { setAwarenessData } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { getTableCellRect } from '../../base/tables/tableSelection';
import { queueMeta } from '../binding/queueMeta';
import { toEditorPosition, toRelativePosition } from '../binding/relativePositionMapping';
import { AwarenessController } from '../socket/AwarenessController';
import { awarenessDecorations, type DrawnCursors } from './awarenessDecorations';
import { RemoteCursorCoordinator } from './RemoteCursorCoordinator';

/**
 * Positions in the editor's document. Both are null until a selection has been described, and
 * `publish` sends nothing as long as one of them is.
 */
interface LocalCursor {
  anchor: number | null;
  head: number | null;
}

interface LocalInfo {
  type: number | null;
  detail: unknown;
}

interface RemoteCursorState {
  /**
   * `update` compares this object by identity, so `apply` must hand on the same object when
   * nothing has to be published.
   */
  cursor: LocalCursor;
  localAwarenessInfo: LocalInfo;
  decorations: DecorationSet;
  /** What was changed here since the shared document was written: that still has the others in their old places. */
  unwritten: Mapping;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    remoteCursor: RemoteCursorState;
  }
}

interface Meta {
  /** A block tells what is selected in it. */
  localAwarenessInfo?: LocalCursor & LocalInfo;
  /**
   * Makes carets be measured again although their positions in the text are the same.
   */
  resized?: boolean;
  awarenessUpdated?: boolean;
}

/**
 * The field names apply to what is published. Drawing reads `cursor` and `localAwarenessInfo` by
 * these fixed names.
 */
interface Options {
  getSelection?: (state: EditorState) => Selection;
  cursorField?: string;
  infoField?: string;
}

/**
 * Milliseconds without a further change before carets are redrawn or measured again.
 */
const layoutSettles = 100;

/** What the others are told of a selection. */
function describe(selection: Selection): { cursor: LocalCursor; localAwarenessInfo: LocalInfo } {
  // Published as a range over the whole table, with `rect` naming the cells. A table at 9 with
  // size 26 gives anchor 9 and head 35, whichever cells are selected.
  if (selection instanceof CellSelection) {
    const { tableInfo, rect } = getTableCellRect(selection.$anchorCell, selection.$headCell);
    const { pos, node } = tableInfo;
    return {
      cursor: { anchor: pos, head: pos + node.nodeSize },
      localAwarenessInfo: { type: AwarenessInfoType.NODE, detail: { rect } },
    };
  }
  const { anchor, head } = selection;
  // The anchor of an AllSelection lies in the document node, which has no inline content, so it
  // has to be named separately to count as text.
  const isText = selection instanceof AllSelection || selection.$anchor.parent.inlineContent;
  const isNode = selection instanceof NodeSelection;
  // The node check comes first, because a selected inline node also has a parent with inline
  // content and would otherwise pass as text.
  const type = isNode ? AwarenessInfoType.NODE : isText ? AwarenessInfoType.TEXT : null;
  return { cursor: { anchor, head }, localAwarenessInfo: { type, detail: null } };
}

/** Tells the others where this user is, and shows where they are. */
export function remoteCursorPlugin(
  colorOf: (userDeviceID: string) => string,
  {
    getSelection = state => state.selection,
    cursorField = 'cursor',
    infoField = 'localAwarenessInfo',
  }: Options = {},
): Plugin<RemoteCursorState> {
  const controller = AwarenessController.getInstance();
  // Shared by the state, which uses it from `init` on, and the view, which adds the coordinator
  // later.
  const drawn: DrawnCursors = { seen: new Set() };
  const key = pluginKeys.remoteCursor;

  // Publishes the cursor while the view is editable and takes it back otherwise. It may be called
  // at any time, as unchanged values aren't sent again.
  function publish(view: EditorView): void {
    const { binding } = pluginKeys.ySync.getState(view.state)!;
    const { cursor, localAwarenessInfo } = key.getState(view.state)!;
    const published = controller.getLocalState() ?? {};
    const now = published[cursorField] as { anchor?: unknown; head?: unknown } | null | undefined;
    if (binding && view.editable) {
      const { anchor, head } = cursor;
      if (anchor === null || head === null) return;
      // Relative positions are tied to shared content and not to a count, so the others find the
      // same letter even if their document has changed meanwhile.
      const place = (pos: number) => toRelativePosition(pos, binding.type, binding.mapping);
      const next = { anchor: place(anchor), head: place(head) };
      // A redraw produces a new cursor object even at the same place and so leads here. Without
      // this comparison, every awareness change would make this client send its own cursor again.
      const isSame =
        now?.anchor &&
        now.head &&
        compareRelativePositions(createRelativePositionFromJSON(now.anchor), next.anchor) &&
        compareRelativePositions(createRelativePositionFromJSON(now.head), next.head);
      if (!isSame)
        controller.setLocalStateField(cursorField, {
          anchor: relativePositionToJSON(next.anchor),
          head: relativePositionToJSON(next.head),
        });
      if (!deepEqual(published[infoField], localAwarenessInfo))
        controller.setLocalStateField(infoField, localAwarenessInfo);
    } else if (now?.anchor && binding) {
      const anchor = createRelativePositionFromJSON(now.anchor);
      // A published cursor is withdrawn only if it resolves in this editor's document; one that
      // doesn't is left as it is.
      if (toEditorPosition(binding.doc, binding.type, anchor, binding.mapping) !== null) withdraw();
    }
  }

  // Null in the cursor field is what makes the other pages drop the caret and the marks.
  function withdraw(): void {
    controller.setLocalStateField(cursorField, null);
    controller.setLocalStateField(infoField, null);
  }

  return new Plugin<RemoteCursorState>({
    key,
    state: {
      init: (_config, state) => ({
        cursor: { anchor: null, head: null },
        localAwarenessInfo: { type: AwarenessInfoType.TEXT, detail: null },
        decorations: awarenessDecorations(state as EditorState, controller, colorOf, false, drawn),
        unwritten: new Mapping(),
      }),
      apply(tr, value, before, state) {
        const meta: Meta | undefined = tr.getMeta(key);
        const { isChangeOrigin, binding } = pluginKeys.ySync.getState(state) ?? {};
        // Once the shared document equals the one before this transaction, or the transaction
        // itself brings the shared document in, the earlier changes are contained in it. Mapping
        // positions through them again would shift them twice.
        const isWritten = showsShared(tr) || binding?.syncedDoc === before.doc;
        const unwritten = new Mapping(isWritten ? [] : value.unwritten.maps);
        // A transaction that shows the shared document leaves nothing unwritten, so its own
        // mapping is left out. Any other is added: four letters inserted at 1 lead a shared
        // position 8 to 12.
        if (!showsShared(tr)) unwritten.appendMapping(tr.mapping);
        const isRedrawn = meta?.awarenessUpdated || meta?.resized || isChangeOrigin || tr.docChanged;
        // Carets are forced to be measured again for a layout change alone. For an awareness
        // update, comparing the positions is enough.
        const decorations = isRedrawn
          ? awarenessDecorations(
              state,
              controller,
              colorOf,
              !meta?.awarenessUpdated && !!meta?.resized,
              drawn,
              unwritten,
            )
          : value.decorations;
        // What a block reports about its inside takes precedence over the editor's selection, even
        // if the transaction sets one.
        if (meta?.localAwarenessInfo) {
          const { anchor, head, type, detail } = meta.localAwarenessInfo;
          return { cursor: { anchor, head }, localAwarenessInfo: { type, detail }, decorations, unwritten };
        }
        // Returning from an older version may set no selection, yet the cursor carried along until
        // now has been mapped through the exchange of documents. It is therefore described afresh.
        const isLiveAgain = showsVersion(before) && !showsVersion(state);
        if (tr.selectionSet || isLiveAgain)
          return { ...describe(getSelection(state)), decorations, unwritten };
        // Keeps the identity of the state and its cursor, so that `update` has nothing to publish.
        if (!isRedrawn) return value;
        // Null passes through unmapped, so a user who hasn't selected anything stays unpublished.
        const moved = (pos: number | null) => pos && tr.mapping.map(pos);
        const cursor = { anchor: moved(value.cursor.anchor), head: moved(value.cursor.head) };
        return { ...value, cursor, decorations, unwritten };
      },
    },
    props: {
      decorations: state => key.getState(state)?.decorations,
      handleDOMEvents: {
        focusin: view => {
          publish(view);
          return false;
        },
        focusout: view => {
          publish(view);
          return false;
        },
      },
    },
    view(view) {
      const coordinator = new RemoteCursorCoordinator(view, entries =>
        dispatchToStore(setAwarenessData(entries)),
      );
      drawn.coordinator = coordinator;
      const onChange = () => queueMeta(view, key, { awarenessUpdated: true });
      controller.on('change', onChange);
      const onLayout = debounce(() => queueMeta(view, key, { resized: true }), layoutSettles);
      // `seen` can include this user's own client, so a layout change is of interest only from two
      // clients on.
      const observer = new ResizeObserver(() => drawn.seen.size > 1 && onLayout());
      observer.observe(view.dom);
      // A note that is shorter than its page keeps its size, whatever moves in it.
      const measureSoon = debounce(() => coordinator.measureAgain(), layoutSettles);
      let folded = storeSelectors.getAffectLayoutNavBarFolded();
      const unsubscribe = editorStore.subscribe(() => {
        const now = storeSelectors.getAffectLayoutNavBarFolded();
        // The store also changes when the coordinator delivers carets. Without this comparison
        // each delivery would start a redraw, which measures and delivers again.
        if (now !== folded) onLayout();
        folded = now;
      });
      // Whether the view is editable isn't part of the editor state, so `before` can't tell it and
      // the last value is kept here.
      let wasEditable = view.editable;
      return {
        update: (_view, before) => {
          const isSame =
            wasEditable === view.editable &&
            key.getState(before)?.cursor === key.getState(view.state)?.cursor &&
            pluginKeys.ySync.getState(before)?.binding === pluginKeys.ySync.getState(view.state)?.binding;
          wasEditable = view.editable;
          // Covers carets whose position stays the same while the text before them changes its
          // width.
          if (before.doc !== view.state.doc) measureSoon();
          if (!isSame || before.doc !== view.state.doc) publish(view);
        },
        destroy() {
          // Detached before `withdraw`, so that withdrawing the cursor can't queue a meta for a
          // view that is going away. The store subscription likewise ends before the coordinator
          // clears its carets in the store.
          controller.off('change', onChange);
          withdraw();
          observer.disconnect();
          onLayout.cancel();
          measureSoon.cancel();
          unsubscribe();
          coordinator.destroy();
        },
      };
    },
  });
}
