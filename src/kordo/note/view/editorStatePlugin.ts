import type { Node } from 'prosemirror-model';
import { NodeSelection, Plugin, Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isInputMethodKey } from '../../../common/dom/inputMethod';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { textBeside } from '../../base/document/places';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { canWrite } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { selectForReader } from '../../base/editor/selectForReader';
import { boxInWindow } from '../../base/geometry/domGeometry';
import { HostNotifier } from '../../base/host/hostNotifier';
import { isEmptyParagraph } from '../../base/lists/paragraphs';
import { isSafariBrowser } from '../../base/page/browsers';
import { findAncestorElement } from '../../base/page/domNodes';
import { focusNoteTitle } from '../../base/page/focusNoteTitle';
import { isMainPress } from '../../base/page/isMainPress';
import { isPressedIn, mouseDownTracker } from '../../base/page/mouseDownTracker';
import { editorStore } from '../../base/store/editorStore';
import { cancelCountText, debouncedCountText } from '../information/textCounts';

export interface EditorStatus {
  editable: boolean;
  /** The note's content stands in the editor. */
  loaded: boolean;
  client: string;
  mode: unknown;
  isMobile: boolean;
  isPad: boolean;
  focused: boolean;
  lastPos: number | null;
  blurFromContextmenu?: boolean;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    editor: EditorStatus;
  }
}

const key = pluginKeys.editor;
const isCounterShown = () => Boolean(editorStore.getState().components.counter?.show);

function setStatus(view: EditorView, status: Partial<EditorStatus>): void {
  view.dispatch(view.state.tr.setMeta(key, status));
}

function isAtNoteStart(selection: Selection): boolean {
  const { $from, empty } = selection;
  if (selection instanceof NodeSelection) return $from.pos === 0;
  if (!(selection instanceof TextSelection && empty && $from.parentOffset === 0)) return false;
  for (let depth = 0; depth < $from.depth; depth++) if ($from.index(depth) !== 0) return false;
  return true;
}

/** A right click must not lose the caret. */
function onContextMenu(view: EditorView): void {
  const { selection } = view.state;
  const isSafari = isSafariBrowser() && !platform.getIsMobile();
  if ((platform.getIsMac() || isSafari) && selection instanceof TextSelection && selection.empty) {
    setTimeout(() => {
      if (view.isDestroyed) return;
      const { tr, doc } = view.state;
      const pos = Math.min(selection.from, doc.content.size);
      view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(pos))).setMeta('addToHistory', false));
      view.focus();
    });
  }
  if (platform.getIsWin()) setStatus(view, { blurFromContextmenu: true });
}

/** These belong to hosts that have them in their menus. Others leave them to the page. */
const hostKeys: { readonly [keyCode: number]: string } = { 66: 'bold', 73: 'italic', 89: 'redo', 90: 'undo' };

function runHostKey(event: KeyboardEvent): void {
  const editor = getEditorInstance();
  if (!editor || ['mac', 'win', 'ios'].includes(platform.getClient())) return;
  event.preventDefault();
  const command = hostKeys[event.keyCode];
  editor.execCommand(command === 'undo' && event.shiftKey ? 'redo' : command);
}

/** With Alt it is no shortcut: some keyboards type their letters so. */
const isHostKey = ({ metaKey, ctrlKey, altKey, keyCode }: KeyboardEvent): boolean =>
  (metaKey || ctrlKey) && !altKey && keyCode in hostKeys;

const onKeyNowhere = (view: EditorView) => (event: KeyboardEvent) => {
  if (event.target !== document.body || event.defaultPrevented) return;
  const { metaKey, ctrlKey, altKey, shiftKey, keyCode } = event;
  const isAll = (metaKey || ctrlKey) && !altKey && !shiftKey && keyCode === 65;
  if (isAll && !view.editable) {
    // The page would select its title and tools, too, and copy them and the note as they are shown.
    event.preventDefault();
    selectForReader(view);
  }
  // Who has only read so far, and ticks a box or deletes a row by its button, takes that back by key all the same.
  if (isHostKey(event) && /^(undo|redo)$/.test(hostKeys[keyCode])) runHostKey(event);
};

function onKeyDown(view: EditorView, event: KeyboardEvent): boolean {
  const isShortcut = event.metaKey || event.ctrlKey;
  const isBackwards = event.key === 'ArrowLeft' || event.key === 'ArrowUp';
  const isMenuOpen = pluginKeys.insertMenu.getState(view.state)?.menuOpened;
  // With Shift the key selects, and there is nothing more to select.
  if (
    isBackwards &&
    !isInputMethodKey(event) &&
    !isShortcut &&
    !event.shiftKey &&
    !isMenuOpen &&
    isAtNoteStart(view.state.selection) &&
    // At once: the next letter may follow right behind the arrow.
    focusNoteTitle(view, true)
  ) {
    event.preventDefault();
    return true;
  }
  if (!isHostKey(event)) return false;
  runHostKey(event);
  return true;
}

/** What the web view would do to the page itself, past the document, is a command here. */
const nativeEdits: { readonly [inputType: string]: string } = {
  historyUndo: 'undo',
  historyRedo: 'redo',
  formatBold: 'bold',
  formatItalic: 'italic',
  formatUnderline: 'underline',
};

function onBeforeInput(_view: EditorView, event: InputEvent): boolean {
  const command = nativeEdits[event.inputType];
  const editor = getEditorInstance();
  if (!command || !editor) return false;
  event.preventDefault();
  editor.execCommand(command);
  return true;
}

/** The web view undoes what it did last. That can stand in a field that the writer has left for the note since. */
const undoWhereOneWrites = (view: EditorView) => (event: InputEvent) => {
  if (event.target !== view.dom && view.hasFocus() && onBeforeInput(view, event))
    event.stopImmediatePropagation();
};

function onMouseDown(view: EditorView, event: MouseEvent): boolean {
  const above = (matches: (element: HTMLElement) => boolean) =>
    findAncestorElement(event.target as globalThis.Node, matches, 'VQ-NOTE', true);
  if (above(element => element.getAttribute('stop-event') === 'true')) return true;
  const block = above(element => element.matches('.kordo-block-inner, .kordo-hr, foreign-content .header'));
  if (!block) return false;
  const pos = view.posAtDOM(block, 0);
  const { doc, tr, selection } = view.state;
  const node = doc.nodeAt(pos);
  // The menu of the other button is for all that is selected around the block.
  const isAround =
    !(selection instanceof NodeSelection) &&
    selection.ranges.some(({ $from, $to }) => $from.pos <= pos && $to.pos > pos);
  const isShown = view.editable ? view.hasFocus() : view.dom.contains(getSelection()!.anchorNode);
  if (isAround && isShown && !isMainPress(event)) return false;
  // Also when it is selected already: only by this press somebody means it. Two open it, the other button its menu.
  const isChosen = !event.button && event.detail < 2;
  if (!node || !NodeSelection.isSelectable(node)) return false;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, pos)).setMeta(pluginKeys.chosenBlock, isChosen));
  // Else the page's own selection would stay in the title, and the host's menu copy and delete there.
  if (!isMainPress(event)) view.focus();
  return false;
}

/** The marks with which writing goes on below a last block. */
function marksToContinue(last: Node) {
  let paragraph: Node | null = last.type.name === 'p' ? last : null;
  if (!paragraph) {
    let lastNode: Node | null = null;
    last.descendants(node => {
      if (node.isInline) return false;
      lastNode = node;
      if (node.type.name === 'p') paragraph = node;
      return true;
    });
    if (lastNode !== paragraph) paragraph = null;
  }
  return (paragraph?.lastChild?.marks ?? []).filter(
    ({ type }) => type.name !== 'link' && type.name !== 'comment',
  );
}

/** What a folded heading hides has no box, nor has a section break: it would lie above every press. */
function lastShown({ dom }: EditorView): Element | null {
  let last = dom.lastElementChild;
  while (last && !last.getClientRects().length) last = last.previousElementSibling;
  return last;
}

/** A click in the room below a note that doesn't end with an empty paragraph gives it one. */
function onMouseUp(view: EditorView, event: MouseEvent): boolean {
  const { doc, tr, schema } = view.state;
  const pressed = mouseDownTracker.lastMouseDownPosition;
  // With Shift one selects up to here.
  if (event.shiftKey || !view.editable || !pressed || !doc.lastChild || isEmptyParagraph(doc.lastChild))
    return false;
  // A button of the empty note acts on a phone as soon as it is touched, and is gone before the touch ends.
  if (!isPressedIn(view.dom)) return false;
  const last = lastShown(view)?.getBoundingClientRect();
  const bottom = last ? boxInWindow(view, last).bottom : window.innerHeight / 2;
  if (event.clientY <= bottom || pressed.y <= bottom) return false;
  event.preventDefault();
  const end = doc.content.size;
  tr.insert(end, schema.nodes.p.create()).setSelection(TextSelection.create(tr.doc, end + 1));
  const marks = marksToContinue(doc.lastChild);
  if (marks.length > 0) tr.setStoredMarks(marks);
  view.dispatch(tr);
  return false;
}

/** Tapped above a last picture or file, the web view puts its caret at the note's start, or nowhere. */
function restoreCaret(view: EditorView, { target, clientX, clientY }: MouseEvent): void {
  const shown = getSelection();
  if (target !== view.dom || !view.hasFocus() || !shown?.isCollapsed) return;
  const { doc, tr } = view.state;
  const start = Selection.findFrom(doc.resolve(0), 1, true)?.from ?? 0;
  if (shown.anchorNode && view.posAtDOM(shown.anchorNode, shown.anchorOffset) > start) return;
  const at = view.posAtCoords({ left: clientX, top: clientY });
  const $at = at && doc.resolve(at.pos);
  const caret = $at && textBeside($at, -1);
  if (caret) view.dispatch(tr.setSelection(caret));
  view.focus();
}

/** A button that only writes is gone or disabled where nobody can write. */
const worksForReaders = (target: EventTarget | null) =>
  target instanceof Element && target.closest('button, .heading-arrow') !== null;

function onClick(view: EditorView, event: MouseEvent): boolean {
  const link = event.target instanceof Element ? event.target.closest('a[href]') : null;
  // Where nobody can write, the web view would follow it, and the page be gone.
  if (link) event.preventDefault();
  if (view.editable) {
    restoreCaret(view, event);
    return false;
  }
  const isHandled = view.someProp('handleReadOnlyClick', handle => handle(view, event));
  if (!isHandled && !worksForReaders(event.target)) HostNotifier.send('actionDenied', { readOnly: true });
  return false;
}

/** Keeps what others have to know of the view, and answers the events that no block answers. */
export function editorStatePlugin(): Plugin<EditorStatus> {
  let view: EditorView | undefined;
  return new Plugin<EditorStatus>({
    key,
    view(created) {
      view = created;
      const onStepElsewhere = undoWhereOneWrites(created);
      const onKey = onKeyNowhere(created);
      document.addEventListener('beforeinput', onStepElsewhere, true);
      document.addEventListener('keydown', onKey);
      return {
        destroy() {
          document.removeEventListener('keydown', onKey);
          document.removeEventListener('beforeinput', onStepElsewhere, true);
          view = undefined;
        },
      };
    },
    state: {
      init(_, { doc }) {
        if (isCounterShown() && doc) debouncedCountText(doc);
        return {
          editable: canWrite(),
          loaded: false,
          client: platform.getClient(),
          mode: editorConfig.getConfig().mode,
          isMobile: platform.getIsMobile(),
          isPad: platform.getIsPad(),
          focused: false,
          lastPos: null,
        };
      },
      apply(tr, status) {
        const news: Partial<EditorStatus> | undefined = tr.getMeta(key);
        if (news) return { ...status, ...news };
        if (tr.docChanged && isCounterShown()) {
          if (view?.composing) cancelCountText();
          else debouncedCountText(tr.doc);
        }
        const editable = canWrite();
        return editable === status.editable ? status : { ...status, editable };
      },
    },
    props: {
      handleDOMEvents: {
        contextmenu: current => {
          onContextMenu(current);
          return false;
        },
        keydown: onKeyDown,
        beforeinput: onBeforeInput,
        mousedown: onMouseDown,
        mouseup: onMouseUp,
        click: onClick,
        focus: current => {
          setStatus(current, { focused: true, blurFromContextmenu: false });
          // Code that is selected takes the focus at once. The framework would go on believing that the note has it.
          return !current.hasFocus();
        },
        blur: current => {
          setStatus(current, { focused: false });
          return false;
        },
        compositionend: current => {
          debouncedCountText(current.state.doc);
          return false;
        },
      },
    },
  });
}
