import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import { StepMap } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { type Doc, emptySnapshot, type Snapshot, type XmlFragment } from 'yjs';
import type { Untie } from '../../../common/note/NoteLife';
import { isAppended, isUndoStep } from '../../base/commands/undoSteps';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import {
  endsContentLoading,
  isAnswer,
  isCut,
  isDrop,
  isLock,
  isPaste,
  showsShared,
  showsVersion,
} from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import type { LongStep } from '../moves/undo/SharedUndoManager';
import { type ChangeOrigin, CollabBinding } from './CollabBinding';
import type { VersionColors } from './changeDescriber';
import { keepSelection } from './keptSelection';
import type { Mapping } from './sharedTypes';
import type { YUndoMeta, YUndoState } from './yUndoPlugin';

export interface YSyncState extends VersionColors {
  type: XmlFragment;
  doc: Doc;
  binding: CollabBinding | null;
  /** The version that is shown, and the one before it. */
  snapshot: Snapshot | null;
  prevSnapshot: Snapshot | null;
  /** The transaction shows a change of the shared document. */
  isChangeOrigin: boolean;
  /** The next write replaces changed blocks instead of patching them. */
  forceSyncPNode: boolean;
  addToHistory: boolean;
  /** The step of this user's history that the change belongs to, if not to the last one. */
  step?: LongStep;
  /** Only the head of a long document is shown. */
  deferredRendering: boolean | null;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    ySync: YSyncState;
  }
}

type Meta = Partial<YSyncState> & { restore?: boolean };

export interface YSyncOptions extends Partial<VersionColors> {
  /** What stands for what in the shared document, where this page has just written the note into it. */
  written?: Mapping;
  getFallbackNode?: () => Node;
  /** The host has handed over all that it kept of the note. */
  onContentLoading?: () => void;
  /** The shared document can't be shown, or can again. Meanwhile the note takes no change. */
  onBehind?: (isBehind: boolean) => void;
}

export const versionColors = [
  { light: '#ecd44433', dark: '#ecd444' },
  { light: '#ee635233', dark: '#ee6352' },
  { light: '#6eeb8333', dark: '#6eeb83' },
];

const isBlank = (doc: Node): boolean => {
  const empty = doc.type.createAndFill()!;
  return doc.nodeSize === empty.nodeSize && JSON.stringify(doc.content) === JSON.stringify(empty.content);
};

const stateOf = (state: EditorState): YSyncState => pluginKeys.ySync.getState(state)!;
const historyOf = ({ state }: EditorView): YUndoState | undefined => pluginKeys.yUndo.getState(state);

/** Binds the editor's document to the fragment of a shared document. */
export function ySyncPlugin(
  fragment: XmlFragment,
  {
    colors = versionColors.slice(0, 1),
    colorMapping = new Map(),
    permanentUserData = null,
    getFallbackNode,
    onContentLoading,
    onBehind,
    written,
  }: YSyncOptions = {},
): Plugin<YSyncState> {
  let binding: CollabBinding | undefined;

  function showVersion(view: EditorView, { snapshot, prevSnapshot, restore }: Meta): void {
    // The live note may be back on show by now.
    if (view.isDestroyed || !binding || !showsVersion(view.state)) return;
    if (!restore) {
      binding._renderSnapshot(snapshot ?? null, prevSnapshot ?? emptySnapshot, stateOf(view.state));
      return;
    }
    binding._renderSnapshot(snapshot ?? null, snapshot ?? emptySnapshot, stateOf(view.state));
    view.dispatch(view.state.tr.setMeta(pluginKeys.ySync, { snapshot: null, prevSnapshot: null }));
    const { undoManager } = historyOf(view) ?? {};
    undoManager?.stopCapturing();
    binding.replaceNote(() => binding!._editorChanged(view.state.doc));
    undoManager?.stopCapturing();
    // Now the others can be told where the caret is in it.
    view.dispatch(view.state.tr.setSelection(view.state.selection));
  }

  let shown: EditorView | undefined;
  /** The shared note stood in the view before the host handed over another text. */
  let hasShown = false;
  /** What the note was before plugins added changes that are undone alone, such as typed patterns. */
  const beforeSteps: Pick<EditorState, 'doc' | 'selection'>[] = [];

  /** How the note has changed since it was last written. A plugin may have done that in several steps. */
  let origin: ChangeOrigin = {};

  function writeStepsBefore(view: EditorView, own: CollabBinding, addToHistory: boolean): void {
    for (const { doc, selection } of beforeSteps.splice(0)) {
      if (doc !== own.syncedDoc) {
        origin.before = undefined;
        own._editorChanged(doc, { addToHistory, isByClipboard: origin.isByClipboard });
      }
      historyOf(view)?.startStep(keepSelection(own, { selection }));
    }
  }

  /** A word that was being composed when the note became a shared one: undo would leave the half from before. */
  let begunWord: unknown;
  const goesOnWithBegunWord = (tr: Transaction) => {
    const word: unknown = tr.getMeta('composition');
    if (begunWord === true && tr.docChanged) begunWord = word;
    return word !== undefined && word === begunWord;
  };

  function historyMeta(tr: Transaction): Pick<YSyncState, 'addToHistory' | 'step'> {
    const { step }: YUndoMeta = (tr.getMeta('appendedTransaction') ?? tr).getMeta(pluginKeys.yUndo) ?? {};
    const isRecorded = tr.getMeta('addToHistory') !== false && !goesOnWithBegunWord(tr);
    return { addToHistory: isRecorded || !!step, step };
  }

  return new Plugin<YSyncState>({
    key: pluginKeys.ySync,
    props: {
      editable: state => !binding?.isBehind && !showsVersion(state),
      handleDOMEvents: {
        // The begun one has ended, perhaps as it was.
        compositionstart() {
          begunWord = undefined;
          return false;
        },
      },
    },
    filterTransaction: (tr, state) =>
      !tr.docChanged ||
      (!binding?.isBehind && !showsVersion(state)) ||
      showsShared(tr) ||
      !!binding?.isRendering,
    state: {
      init: () => ({
        type: fragment,
        doc: fragment.doc!,
        binding: null,
        snapshot: null,
        prevSnapshot: null,
        isChangeOrigin: false,
        colors,
        colorMapping,
        permanentUserData,
        forceSyncPNode: false,
        addToHistory: true,
        deferredRendering: null,
      }),
      apply(tr, before, state) {
        if (isUndoStep(tr) && isAppended(tr))
          beforeSteps.push({ doc: state.doc, selection: state.selection });
        // Who links or drags words, or folds a heading, has the caret behind them, but has typed nothing over them.
        if (tr.docChanged && state.doc === binding?.syncedDoc)
          origin.before =
            isDrop(tr) || tr.mapping.maps.every(map => map === StepMap.empty) ? undefined : state.selection;
        const meta: Meta | string | undefined = tr.getMeta(pluginKeys.ySync);
        if (endsContentLoading(tr)) onContentLoading?.();
        origin.isLock ||= isLock(tr);
        origin.isAnswer ||= isAnswer(tr);
        origin.isByClipboard ||= tr.docChanged && (isCut(tr) || isPaste(tr));
        const change: Meta = typeof meta === 'object' ? meta : {};
        const isChangeOrigin = !!change.isChangeOrigin;
        // The caret may move before the change is written.
        const { addToHistory, step } = tr.docChanged ? historyMeta(tr) : before;
        const isSame =
          isChangeOrigin === before.isChangeOrigin &&
          addToHistory === before.addToHistory &&
          step === before.step;
        if (!Object.keys(change).length && isSame) return before;
        const { restore, ...fields } = change;
        if (before.binding && (change.snapshot || change.prevSnapshot))
          setTimeout(() => shown && showVersion(shown, change));
        return { ...before, ...fields, isChangeOrigin, addToHistory, step };
      },
    },
    view(view) {
      shown = view;
      begunWord = view.composing;
      const own = new CollabBinding(fragment, view, getFallbackNode, written);
      binding = own;
      let wasBehind = false;
      // A first failure is tried again at once; the user hears of the second.
      own.onBehind = isBehind => {
        if (wasBehind) onBehind?.(isBehind);
        wasBehind = isBehind;
        // A view that fails to draw can't be asked to look at its props again.
        if (isBehind) view.dom.contentEditable = 'false';
        else {
          view.updateState(view.state);
          view.dom.contentEditable = String(view.editable);
        }
      };
      // An empty one takes its place too.
      let hasWritten = !isBlank(view.state.doc) || (hasShown && fragment.length > 0);
      const isShown = hasWritten && own.begin(view.state.doc);
      const start = setTimeout(() => {
        own._forceRerender(isShown && own.syncedDoc === view.state.doc ? view.state.doc : undefined);
        view.dispatch(view.state.tr.setMeta(pluginKeys.ySync, { binding: own }));
        own.showVersionAgain();
      });
      let wasVersion = false;
      let unlock: Untie | undefined;
      /** A lock draws the view anew, which comes through here again. */
      const followVersion = () => {
        const isVersion = showsVersion(view.state);
        if (isVersion === wasVersion) return;
        wasVersion = isVersion;
        if (isVersion) unlock = noteLives.current.access.lock();
        else unlock?.();
      };
      return {
        update(_view, prevState) {
          const before = stateOf(prevState) as YSyncState | undefined;
          const state = stateOf(view.state) as YSyncState | undefined;
          // While the next note takes this one's place, what leaves the page may still change the view's state.
          if (state?.type !== fragment) return;
          followVersion();
          if (before?.deferredRendering !== state.deferredRendering && state.deferredRendering === false)
            HostNotifier.send('rteContentLoaded');
          if (state.deferredRendering || showsVersion(view.state)) return;
          const { doc } = view.state;
          if (doc === own.syncedDoc && !state.forceSyncPNode) return;
          if (!hasWritten && isBlank(doc)) return;
          hasWritten = true;
          if (beforeSteps.length) writeStepsBefore(view, own, state.addToHistory);
          const { forceSyncPNode, addToHistory, step } = state;
          const write = () => own._editorChanged(doc, { forceSyncPNode, addToHistory, ...origin });
          if (step) historyOf(view)!.undoManager.writeWithin(step, write);
          else write();
          origin = {};
          if (state.forceSyncPNode)
            view.dispatch(view.state.tr.setMeta(pluginKeys.ySync, { forceSyncPNode: false }));
        },
        destroy() {
          clearTimeout(start);
          unlock?.();
          hasShown = !!own.syncedDoc && !own.isBehind;
          own.destroy();
          if (binding === own) binding = undefined;
        },
      };
    },
  });
}
