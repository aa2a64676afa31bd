import { Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { UndoManager, type XmlFragment } from 'yjs';
import { isAppended, isUndoStep } from '../../base/commands/undoSteps';
import { pluginKeys } from '../../base/editor/pluginKeys';
import type { CollabBinding } from './CollabBinding';
import { EditedRanges } from './EditedRanges';
import { type RelativeSelection, relativeSelection, toEditorPosition } from './relativePositionMapping';

export interface YUndoState {
  undoManager: UndoManager;
  readonly hasUndoOps: boolean;
  readonly hasRedoOps: boolean;
  /** What is written next is undone alone, and then the selection is this one again. */
  startStep(selection: RelativeSelection): void;
}

const pauseBetweenSteps = 500;

/** Undo in a shared note: it takes back what this user did, and leaves what others wrote. */
export function yUndoPlugin(fragment: XmlFragment): Plugin<YUndoState> {
  let startsStep = false;
  let afterStep = false;
  let selectionBefore: RelativeSelection | null = null;
  const edited = new EditedRanges();

  return new Plugin<YUndoState>({
    key: pluginKeys.yUndo,
    state: {
      init() {
        const undoManager = new UndoManager(fragment, {
          trackedOrigins: new Set([pluginKeys.ySync]),
          captureTimeout: pauseBetweenSteps,
        });
        return {
          undoManager,
          get hasUndoOps() {
            return undoManager.undoStack.length > 0;
          },
          get hasRedoOps() {
            return undoManager.redoStack.length > 0;
          },
          startStep(selection) {
            undoManager.stopCapturing();
            selectionBefore = selection;
          },
        };
      },
      apply(tr, value, before) {
        if (!tr.docChanged) return value;
        const sync = tr.getMeta(pluginKeys.ySync);
        const isShown = sync && !sync.forceSyncPNode;
        if (isShown || tr.getMeta('addToHistory') === false) {
          edited.follow(tr);
          return value;
        }
        const isStep = isUndoStep(tr);
        if (isAppended(tr)) {
          afterStep ||= isStep;
          edited.follow(tr);
          return value;
        }
        startsStep ||= !edited.goesOn(tr) || isStep || afterStep;
        afterStep = isStep;
        const binding: CollabBinding | undefined = pluginKeys.ySync.getState(before)?.binding;
        const isNew = startsStep || Date.now() - value.undoManager.lastChange >= pauseBetweenSteps;
        if (binding && isNew) selectionBefore = relativeSelection(binding, before);
        return value;
      },
    },
    view(view) {
      const { undoManager }: YUndoState = pluginKeys.yUndo.getState(view.state);
      const bindingNow = (): CollabBinding | undefined => pluginKeys.ySync.getState(view.state)?.binding;
      undoManager.on('stack-item-added', ({ stackItem }) => {
        if (stackItem.meta.has('selection')) return;
        const isTakenBack = undoManager.undoing || undoManager.redoing;
        const selection = isTakenBack ? bindingNow()?.beforeTransactionSelection : selectionBefore;
        stackItem.meta.set('selection', selection);
      });
      undoManager.on('stack-item-popped', ({ stackItem }) => {
        restoreSelection(view, bindingNow(), stackItem.meta.get('selection'));
      });
      return {
        // Runs before the binding writes the change.
        update() {
          if (startsStep) undoManager.stopCapturing();
          startsStep = false;
        },
        destroy: () => undoManager.destroy(),
      };
    },
  });
}

function restoreSelection(
  view: EditorView,
  binding: CollabBinding | undefined,
  selection: RelativeSelection | null | undefined,
): void {
  if (!binding || !selection) return;
  const { doc, type, mapping } = binding;
  const anchor = toEditorPosition(doc, type, selection.anchor, mapping);
  const head = toEditorPosition(doc, type, selection.head, mapping);
  const { tr } = view.state;
  const size = tr.doc.content.size;
  if (anchor === null || head === null || Math.max(anchor, head) > size) return;
  view.dispatch(
    tr.setSelection(TextSelection.between(tr.doc.resolve(anchor), tr.doc.resolve(head))).scrollIntoView(),
  );
}
