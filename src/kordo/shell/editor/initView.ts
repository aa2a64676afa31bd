import { EditorState, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { ReplaceStep } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { setPageLanguage } from '../../../common/dom/setPageLanguage';
import { Auth } from '../../../common/host/Auth';
import { Cache } from '../../../common/host/Cache';
import { hostRoutes, Router } from '../../../common/host/Router';
import { isSimplifiedChinese } from '../../../common/text/isSimplifiedChinese';
import { registerBoxKinds } from '../../base/blocks/boxKinds';
import { partLoss, withinUndoStep } from '../../base/commands/undoSteps';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { followChange } from '../../base/document/keptRanges';
import { isInOneTextblock } from '../../base/document/places';
import {
  isPressed,
  leaveCaretToPerson,
  PageParser,
  showSelection,
  takeInDelayedText,
  takeInMovedCaret,
  takeInSelection,
} from '../../base/editor/frameworkInternals';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { asUpkeep, isNoChange, isResourceUpdate, showsShared } from '../../base/editor/sharedMetas';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { ptToPx } from '../../base/looks/fonts';
import { isMainPress } from '../../base/page/isMainPress';
import { createSchema } from '../../base/schema/createSchema';
import { setLocale, updateTopMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { isStoredAlike } from '../../base/vqml/vqmlWriter';
import { beginAtChange } from '../../base/writer/beginAt';
import { ClipboardParser } from '../../clipboard/ClipboardParser';
import { ClipboardSerializer } from '../../clipboard/ClipboardSerializer';
import { mountPortalRoot } from '../portal/mountPortalRoot';
import { featureBoxes, features } from './features';
import { bindMobileCustomBlur, initMobileTapEvent } from './mobileTouch';
import { NoteView } from './NoteView';
import { rebase, withoutSteps } from './rebase';

/** What the view needs of the editor that it belongs to. */
interface ViewOwner {
  /** A command is changing a note that nobody may write in. */
  refuses(tr: Transaction): boolean;
  isDrawnForWriting(): boolean;
  readonly noteWidth: number;
  readonly fullWidth: number;
  maybeStyleChangedNotification(): void;
  handleVisibilityChange(event: Event): void;
}

/** The note's own settings, as far as they are style. */
function noteStyle(): string {
  const { client, noteInformation } = editorStore.getState();
  const { defaultFontFamily, defaultFontSize } = client;
  const size = Math.trunc(defaultFontSize) || 16;
  const pixels = platform.getIsWin() ? ptToPx(size) : size;
  const family = defaultFontFamily ? `font-family: ${defaultFontFamily}; ` : '';
  const lineHeight = noteInformation.lineHeight ? `; line-height: ${noteInformation.lineHeight}` : '';
  return `${family}font-size: ${pixels}px${lineHeight}`;
}

/** From iOS 17 on the host hears of the blur by itself. */
function hostSeesBlur(): boolean {
  return platform.getIsIos() && Number.parseInt(editorConfig.getConfig().env.osVersion, 10) >= 17;
}

function onFocus(view: EditorView): void {
  // The framework notes the time of the focus right after this.
  if (isPressed(view)) queueMicrotask(() => leaveCaretToPerson(view));
  HostNotifier.send('focusChanged', { focus: true, module: 'content', showInput: true });
  if (platform.getIsDesktop()) {
    dispatchToStore(updateTopMenu({ focused: true }));
    return;
  }
  // By then the keyboard has appeared.
  const delay = platform.getIsAndroid() ? 500 : 300;
  const { current: life } = noteLives;
  const stop = life.setTimeout(
    () => view.dispatch(view.state.tr.scrollIntoView().setMeta('scrollIntoView', true)),
    delay,
  );
  // Who scrolls before that looks elsewhere.
  for (const type of ['touchmove', 'wheel'])
    life.listen(window, type, stop, { capture: true, once: true, passive: true });
}

/** Before any rule for the key, which goes by where the caret stands. */
function onKeyDown(view: EditorView, event: KeyboardEvent): void {
  leaveCaretToPerson(view);
  if (!isInputMethodKey(event)) takeInSelection(view);
  // A word begins in place of what the note takes to be selected.
  else if (!view.composing) takeInMovedCaret(view);
}

/**
 * What the page has kept selected of the note before: Safari's engine would scroll there as the note gets the focus, and
 * Android's would select the whole line that is tapped. In a shared note its caret stands in the first line by then.
 */
function onMouseDown(view: EditorView, event: MouseEvent): void {
  const kept = document.getSelection();
  // A press on what a key has selected right before drags it.
  if (!view.composing) takeInMovedCaret(view);
  if (!kept || view.hasFocus()) return;
  // The menu of a note that is only read is for what is selected there.
  if (!view.editable && !isMainPress(event)) return;
  // The web view puts the caret first in what gets the focus, and on a busy page a key comes before the news of that.
  queueMicrotask(() => view.hasFocus() && showSelection(view));
  // The caret of code in which one is writing. A press on a tick leaves it there.
  const { activeElement: focused } = document;
  if (focused !== document.body && focused?.contains(kept.anchorNode)) return;
  const isCaret = kept.isCollapsed && !event.shiftKey && platform.getIsDesktop();
  if (isCaret ? view.dom.contains(kept.anchorNode) : kept.anchorNode === view.dom) kept.removeAllRanges();
}

/**
 * Where the last composed letter goes behind a date, Chromium loses the caret as the line is drawn anew. With a note that
 * is over, the word's text has gone.
 */
function onCompositionEnd(view: EditorView): void {
  if (!noteLives.current.isOver && !getSelection()?.focusNode) showSelection(view);
}

function onBlur(view: EditorView): void {
  if (!hostSeesBlur()) HostNotifier.send('focusChanged', { focus: false, module: 'content' });
  // The toolbar keeps its colours while one of its own controls has the focus.
  if (platform.getIsDesktop()) dispatchToStore(updateTopMenu({ focused: true }));
  if (platform.getIsIos()) view.dom.blur();
}

/**
 * An attachment cell waits for the resource that the host was asked for. Whatever else the person does ends that, but
 * not what others write meanwhile, nor what the page does by itself.
 */
function endWaitingForResource(view: EditorView, tr: Transaction) {
  if (tr.docChanged && !isResourceUpdate(tr) && !showsShared(tr) && !isNoChange(tr))
    view.waitInsertResourceCellId = undefined;
}

/**
 * What leaves the stored note as it is (a format that the text has already, a text shown that stays locked) is
 * neither told nor undone, nor does it end what can be redone, or the step that is being written.
 */
function passOver(tr: Transaction, state: EditorState): Transaction {
  if (!tr.docChanged || tr.getMeta(pluginKeys.changes) || showsShared(tr)) return tr;
  if (!isStoredAlike(tr.before, tr.doc)) return tr;
  if (tr.doc.eq(tr.before)) return withoutSteps(tr, state);
  // Outside the history, what takes the place of text would take the steps that wrote it.
  const replacesText = tr.steps.some(step => step instanceof ReplaceStep && step.to > step.from);
  return replacesText ? tr : withinUndoStep(asUpkeep(tr));
}

/** What is switched on for the next letters stays on when something else changes than their line. */
function keepFormat(tr: Transaction, { storedMarks, selection }: EditorState): void {
  const isElsewhere = !tr.selectionSet && tr.selection.$from.parent === selection.$from.parent;
  if (storedMarks && tr.docChanged && isElsewhere && !tr.storedMarksSet) tr.setStoredMarks(storedMarks);
}

/**
 * What an extension of the browser corrects comes without any event, and before the news of where the caret is: the note
 * still takes for selected what was so before. Only what is written in the place of lines, or cells, replaces them.
 */
function writeWhereItCame(
  { state, dispatch }: EditorView,
  from: number,
  to: number,
  _text: string,
  write: () => Transaction,
): boolean {
  const { selection } = state;
  const isOver = from === selection.from && to === selection.to;
  if (isOver || isInOneTextblock(selection) || selection instanceof NodeSelection) return false;
  dispatch(write());
  return true;
}

/**
 * While one is in the app's own search or another window, the page's caret waits in the text. Where its line is drawn
 * anew, it would come to that line's end, and the next words with it.
 */
function keepWaitingCaret(view: EditorView, draw: () => void): void {
  const caret = document.hasFocus() ? null : getSelection();
  // Code is a field of its own in the note.
  const isWaiting = caret?.anchorNode?.parentElement?.closest('[contenteditable=true]') === view.dom;
  draw();
  const { selection } = view.state;
  if (!caret || !isWaiting || !(selection instanceof TextSelection)) return;
  const [anchor, head] = [selection.anchor, selection.head].map(pos => view.domAtPos(pos));
  if (caret.focusNode === head.node && caret.focusOffset === head.offset) return;
  caret.setBaseAndExtent(anchor.node, anchor.offset, head.node, head.offset);
}

/**
 * At each of its updates React notes where the caret stands in a focused field, and counts through all text of an
 * editable element for it: a button that changes its colour would cost more than the key that was pressed. The view
 * keeps the note's caret itself, so React gets to see no editable element.
 */
function keepFromCounting(note: HTMLElement): void {
  const own = Object.getOwnPropertyDescriptor(HTMLElement.prototype, 'contentEditable')!;
  Object.defineProperty(note, 'contentEditable', {
    configurable: true,
    get: () => own.get!.call(note).replace('true', 'inherit'),
    set: value => own.set!.call(note, value),
  });
}

/** Makes the page's one editing view on the note element, and the way to the host that it offers. */
export function initView(editor: ViewOwner): { view: EditorView; router: Router } {
  const sendMessage = (name: string, payload: object) => HostNotifier.send(name, payload);
  const router = new Router({ ...hostRoutes, sendMessage });
  const { locale } = editorConfig.getConfig();
  dispatchToStore(setLocale(isSimplifiedChinese(locale) ? 'zh_CN' : locale.replace('-', '_')));
  kordoL10n.setLocale(locale);
  setPageLanguage(locale);

  const note = document.getElementById('vq-note');
  if (!note) throw new Error('the page has no vq-note');
  note.classList.add('kordo', 'semantic');
  keepFromCounting(note);
  document.addEventListener('visibilitychange', event => editor.handleVisibilityChange(event));

  const schema = createSchema();
  registerBoxKinds(schema, featureBoxes);
  const editorProps = {
    router,
    auth: new Auth(router),
    cache: new Cache(router),
    fullsize: {},
    state: EditorState.create({ schema }),
    domParser: PageParser.forNote(schema),
    clipboardParser: ClipboardParser.fromSchema(schema),
    clipboardSerializer: ClipboardSerializer.fromSchema(schema),
    nodeViews: Object.assign({}, ...features.map(feature => feature.nodeViews)),
    editable: editor.isDrawnForWriting,
    getNoteWidth: () => ({ noteWidth: editor.noteWidth, fullWidth: editor.fullWidth }),
    attributes: () => ({ style: noteStyle() }),
    handleDOMEvents: {
      focus: onFocus,
      blur: onBlur,
      keydown: onKeyDown,
      mousedown: onMouseDown,
      compositionend: onCompositionEnd,
    },
    handleTextInput: writeWhereItCame,
    dispatchTransaction(this: EditorView, made: Transaction) {
      const { state } = this;
      // Nothing is drawn over what a phone's keyboard has changed in the page a moment ago.
      takeInDelayedText(this);
      // Where a press leads, the caret that the focus has brought to the note's start says nothing.
      if (!made.getMeta('pointer')) takeInMovedCaret(this);
      const asked = this.state === state ? made : rebase(made, this.state);
      if (editor.refuses(asked)) return;
      const tr = passOver(asked, this.state);
      keepFormat(tr, this.state);
      partLoss(tr);
      const { state: next, transactions } = beginAtChange(this, tr).applyTransaction(tr);
      this.someProp('beforeDraw', tell => tell(this, next));
      keepWaitingCaret(this, () => this.updateState(next));
      for (const change of transactions) followChange(this, change);
      endWaitingForResource(this, tr);
      editor.maybeStyleChangedNotification();
    },
  };
  // Before the view's own listeners, which then leave alone what this one has handled.
  bindMobileCustomBlur(() => view, note);
  const view: EditorView = new NoteView({ mount: note }, editorProps);
  initMobileTapEvent(view, note);
  mountPortalRoot(view);
  return { view, router };
}
