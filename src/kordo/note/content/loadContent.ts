import type { Node, Schema } from 'prosemirror-model';
import { EditorState, type Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { applyFoldedBlocks, closeFoldedBlocks } from '../../base/blocks/foldedBlocks';
import { asUndoStep } from '../../base/commands/undoSteps';
import { eventBus } from '../../base/config/eventBus';
import { kindOfLine } from '../../base/document/places';
import { ChangeState } from '../../base/editor/ChangeState';
import type { EditorInstance } from '../../base/editor/editorInstance';
import { asNewStart, keepLineInPlace, takeInMovedCaret } from '../../base/editor/frameworkInternals';
import { leaveComposedLine } from '../../base/editor/leaveComposedLine';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asUpkeep, showsVersion } from '../../base/editor/sharedMetas';
import { domRectAtPos } from '../../base/geometry/domGeometry';
import { setContentLoaded, showCounter } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { isComposing } from '../../base/views/isComposing';
import { fixTables, simplifyForeignContent } from '../../base/vqml/foreignContent';
import { generateNoteDoc } from '../../base/vqml/generateNoteDoc';
import { vqmlWriter } from '../../base/vqml/vqmlWriter';
import { isUnplaced } from '../../base/writer/beginAt';
import { changeNotice } from '../changes/changeNotice';
import { setEditable } from '../selection/focusCommands';
import { clearSelection } from '../selection/selectionCommands';
import { HiddenElementsStep } from './hiddenElementsPlugin';
import { newerCopies } from './newerCopies.carried';
import { markupOf } from './savedForms';
import { takeSelectionMarkers } from './selectionMarkers';
import { earlierForms } from './writtenLinePlugin';

const log = getLogger('content');

export const loadTimer = 'time 调用content命令需要的时长';

export interface ContentRequest {
  /** The note's markup. */
  content: string;
  /** One undoable edit of the open note, in place of a fresh document. */
  allowUndo?: boolean;
  /** Editable afterwards; as the note's setup had it when missing. */
  active?: boolean | string;
}

/** The markup's document; as blocks of foreign content where it can't be read otherwise. */
function readNote(markup: string, schema: Schema, view: EditorView): Node | undefined {
  const hidden = vqmlWriter.hiddenElementString;
  // A parser's message quotes the note, so only the kind of error is logged.
  const kind = (error: unknown) => (error instanceof Error ? error.name : typeof error);
  view.dom.classList.remove('error');
  try {
    return generateNoteDoc(markup, schema);
  } catch (error) {
    log.error(`kordo parsing error ${kind(error)}`);
    view.dom.classList.add('error');
  }
  try {
    return generateNoteDoc(markup, schema, { forceForeign: true });
  } catch (error) {
    log.error(`kordo fallback parsing error ${kind(error)}`);
    // The old document stays, and with it what it hides.
    vqmlWriter.setHiddenElementString(hidden);
    return;
  }
}

/** Nobody has pressed, written or opened anything since the note was opened. */
const isAtOpening = ({ state }: EditorView): boolean =>
  isUnplaced(state) && document.activeElement === document.body;

function scrollTo(view: EditorView, top: number): void {
  const rect = domRectAtPos(view, view.state.selection.head);
  if (rect) window.scrollBy(0, rect.top - top);
}

/** The text in which one writes stands in the new line, too, and that is of the same kind and place: there a word goes on. */
function keepsText({ $head: before }: Selection, { mapping, selection: { $head } }: Transaction): boolean {
  const { parent, parentOffset } = $head;
  if (mapping.map(before.start(), -1) !== $head.start() || kindOfLine(before) !== kindOfLine($head))
    return false;
  const { focusNode, focusOffset } = getSelection()!;
  const line = parent.textBetween(0, parent.content.size, '', '\ufffc');
  return focusNode instanceof Text && line.startsWith(focusNode.data, parentOffset - focusOffset);
}

/** Shows the document as an edit that can be undone: one looks at its start, or at what it has selected. */
function replaceDoc(view: EditorView, { doc, selection }: EditorState, hidden?: HiddenElementsStep): void {
  leaveComposedLine(view);
  const { tr } = view.state;
  if (hidden) tr.step(hidden);
  applyFoldedBlocks(tr.replaceWith(0, tr.doc.content.size, doc.content));
  view.dispatch(asUndoStep(tr.setSelection(selection.getBookmark().resolve(tr.doc))));
}

/**
 * Shows the document as what the host has of the note: nothing to undo, nothing changed. Answers whether more stands
 * there: the word that is being composed.
 */
function showDoc(view: EditorView, { doc, selection }: EditorState, isMarked: boolean): boolean {
  console.time(`${loadTimer} - view.updateState`);
  takeInMovedCaret(view);
  const { tr } = view.state;
  const copy = closeFoldedBlocks(doc);
  const keepsWord = newerCopies().showNewerCopy(tr, copy, isComposing(view) ? earlierForms(view.state) : []);
  const isSameLine = tr.selection.$head.parent === view.state.selection.$head.parent;
  if (!isSameLine && !keepsText(view.state.selection, tr)) leaveComposedLine(view);
  const draw = () => view.dispatch(asUpkeep(tr).setMeta(pluginKeys.ySync, { isChangeOrigin: true }));
  const [$before, $now] = [view.state.selection.$head, tr.selection.$head];
  if (isMarked) tr.setSelection(selection.getBookmark().resolve(tr.doc));
  if (tr.docChanged) {
    asNewStart(tr);
    const { undoManager } = pluginKeys.yUndo.getState(view.state) ?? {};
    undoManager?.clear();
    undoManager?.stopCapturing();
  }
  if (view.composing) keepLineInPlace(view, $before, $now, draw);
  else draw();
  console.timeEnd(`${loadTimer} - view.updateState`);
  const known = keepsWord ? copy : view.state.doc;
  pluginKeys.changes.getState(view.state)?.reset?.(known);
  const changes = ChangeState.getInstance();
  changes.setPrevString({ vqmlString: markupOf(known) });
  changes.loaded(known);
  return keepsWord;
}

/** Shows markup in the open editor. Markup that can't be read leaves everything as it was. */
export function loadContent(
  { content, allowUndo = false, active }: ContentRequest,
  state: EditorState,
  view: EditorView,
  editor?: EditorInstance,
): boolean {
  const isUntouched = !pluginKeys.editor.getState(state)?.loaded && isAtOpening(view);
  const hiddenBefore = vqmlWriter.hiddenElementString;
  const read = readNote(content, state.schema, view);
  if (!read) return false;
  // An older version takes no change, and the host may be bringing that one back.
  const binding = pluginKeys.ySync.getState(view.state)?.binding;
  if (showsVersion(view.state)) binding?.unrenderSnapshot();
  const { realtime, editable } = editorStore.getState().noteInformation;
  const marked = takeSelectionMarkers(read);
  const connection = realtime ? (editor?.websocketProvider as Partial<Connection> | undefined) : undefined;
  connection?.disconnect?.();

  const loaded = simplifyForeignContent(fixTables(EditorState.create(marked)));
  const hidden = vqmlWriter.hiddenElementString;
  // A shared note keeps it beside its text.
  const hidesOther = !realtime && hidden !== hiddenBefore;
  const step = hidesOther ? new HiddenElementsStep(hiddenBefore, hidden) : undefined;
  let isChanged = false;
  const show = () => {
    if (allowUndo) replaceDoc(view, loaded, step);
    else isChanged = showDoc(view, loaded, Boolean(marked.selection));
  };
  if (binding) binding.replaceNote(show);
  else show();
  eventBus.trigger('contentReplaced');
  dispatchToStore(setContentLoaded(true));

  if (marked.top !== undefined) scrollTo(view, marked.top);
  const darkmode = pluginKeys.darkmode.getState(view.state);
  if (darkmode) view.dispatch(view.state.tr.setMeta(pluginKeys.darkmode, darkmode));
  if ((view.props as { components?: { counter?: unknown } }).components?.counter) {
    noteLives.current.setTimeout(() => dispatchToStore(showCounter(true)));
  }
  if (!allowUndo) changeNotice.saved();
  if (isChanged) changeNotice.note('fromLocalUser');
  if (!marked.selection && isUntouched) clearSelection(view);
  setEditable(view, active ?? editable);
  connection?.connect?.();
  return true;
}

interface Connection {
  connect(): void;
  disconnect(): void;
}
