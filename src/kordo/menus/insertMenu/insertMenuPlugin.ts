import { type EditorState, Plugin } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { followText } from '../../base/document/keptRanges';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { takeInTypedText } from '../../base/editor/frameworkInternals';
import { canWrite, noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { filterEscapeKey } from '../../base/host/filterEscapeKey';
import { markerKind } from '../../base/schema/markerGroupFinder';
import { hideInsertMenu, showInsertMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

export interface InsertMenuPluginState {
  menuOpened: boolean;
  /** The empty paragraph that invites to insert something. */
  placeHolderPos: number | null;
  trigger: 'input' | 'button' | null;
  /** Where what opened the menu stands by now: others may write above it. */
  from?: number | null;
  type?: null;
}

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    insertMenu: InsertMenuPluginState;
  }
}

const closed: InsertMenuPluginState = { menuOpened: false, placeHolderPos: null, trigger: null, from: null };

/** Both open the menu; the second only at the start of a line, where Chinese text has no use for it. */
const triggers = ['/', '、'];

const stateOf = (state: EditorState): InsertMenuPluginState =>
  pluginKeys.insertMenu.getState(state) ?? closed;
const isShown = () => editorStore.getState().insertMenu.show;

/** On Windows the host must know whether the page wants the Escape key, however the menu opens and closes. */
function watchEscape(): () => void {
  let wasShown = false;
  return editorStore.subscribe(() => {
    const isNow = isShown();
    if (isNow === wasShown) return;
    wasShown = isNow;
    if (platform.getIsWin()) filterEscapeKey('insertMenu', isNow);
  });
}

function setState({ state, dispatch }: EditorView, meta: Partial<InsertMenuPluginState>): void {
  dispatch(state.tr.setMeta(pluginKeys.insertMenu, meta));
}

export function closeInsertMenu(): void {
  dispatchToStore(hideInsertMenu());
  const view = getEditorInstance()?.view;
  if (view) setState(view, { ...closed, type: null });
}

/** Answers whether the menu took it, which the menu says by cancelling the event. */
const sendToMenu = (type: 'searchKey' | 'direction', value: string | number) =>
  !document.dispatchEvent(
    new CustomEvent('insertMenuKeyEvent', { detail: { type, value }, cancelable: true }),
  );

/** What was typed since the trigger, with it; nothing once the trigger is gone, or stands for itself. */
function searchKey(state: EditorState): string | undefined {
  const { doc, selection } = state;
  const from = stateOf(state).from ?? null;
  const isThere = from !== null && from < selection.to && triggers.includes(doc.textBetween(from, from + 1));
  const text = selection.$to.nodeBefore?.text ?? '';
  if (!isThere || /[/、]\s/.test(doc.textBetween(from, selection.to))) return;
  if (text.includes('/')) return text.slice(text.lastIndexOf('/'));
  return text.startsWith('、') ? text : undefined;
}

/** Where the menu belongs: at what was typed to open it, or where the toolbar's button found the caret. */
export const menuPlace = (state: EditorState, openedAt: number): number => stateOf(state).from ?? openedAt;

/** What was typed before the menu came up. */
export function typedSoFar(): string {
  const view = getEditorInstance()?.view;
  return (view && searchKey(view.state)) ?? '';
}

/** A slash straight after other text, as in "km/h" or an address, is most likely meant as text. */
export function standsInWord({ doc }: EditorState, from: number): boolean {
  return from <= doc.content.size && /\S$/.test(doc.resolve(from).nodeBefore?.text ?? '');
}

function opensMenu({ state: { doc } }: EditorView, from: number, text: string): boolean {
  const $from = doc.resolve(from);
  const isTrigger = text === '/' || (text === '、' && $from.parentOffset === 0);
  const inPlainLine = $from.depth === 1 && $from.parent.type.name === 'p' && !markerKind($from.parent);
  return isTrigger && inPlainLine && canWrite() && !platform.getIsMobile();
}

function open(view: EditorView, from: number): void {
  const { top, bottom } = view.coordsAtPos(from);
  dispatchToStore(
    showInsertMenu({
      nodeHeight: bottom - top,
      isFromTopMenu: false,
      from,
      callback() {
        view.focus();
        const { tr, selection } = view.state;
        if (searchKey(view.state) !== undefined) tr.delete(stateOf(view.state).from!, selection.from);
        view.dispatch(tr.setMeta(pluginKeys.insertMenu, closed));
      },
    }),
  );
  // Once the trigger is written. The next keys may be handled before any timer.
  queueMicrotask(() => setState(view, { placeHolderPos: null, menuOpened: true, trigger: 'input', from }));
}

function lookForWord(view: EditorView): void {
  takeInTypedText(view);
  const key = searchKey(view.state);
  if (key === undefined) closeInsertMenu();
  else sendToMenu('searchKey', key);
}

const blockAt = ({ doc, selection }: EditorState) => doc.maybeChild(selection.$from.index(0));

const directions: { [key: string]: number } = {
  Enter: 13,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
};

function placeholder(): HTMLElement {
  const hint = document.createElement('span');
  hint.className = 'insertplaceholder';
  hint.textContent = '插入模块或输入内容';
  return hint;
}

/** Opens the menu of blocks where "/" is typed, and passes on to it what is typed then. */
export function insertMenuPlugin(): Plugin<InsertMenuPluginState> {
  return new Plugin<InsertMenuPluginState>({
    key: pluginKeys.insertMenu,
    state: {
      init: () => closed,
      apply(tr, state) {
        const meta: Partial<InsertMenuPluginState> | undefined = tr.getMeta(pluginKeys.insertMenu);
        const { from } = state;
        const place = from == null || !tr.docChanged ? undefined : followText(tr, from, 1);
        const kept = place ? { ...state, from: place.isGone ? null : place.pos } : state;
        const next = meta ? { ...kept, ...meta } : kept;
        const keepsHint = typeof meta?.placeHolderPos === 'number';
        return tr.docChanged && !keepsHint && next.placeHolderPos !== null
          ? { ...next, placeHolderPos: null }
          : next;
      },
    },
    view: () => ({
      destroy: watchEscape(),
      update(view, before) {
        const { doc, selection } = view.state;
        const isEdit = doc !== before.doc;
        if (!isShown() || (!isEdit && selection.eq(before.selection))) return;
        const { isFromTopMenu } = editorStore.getState().insertMenu;
        // Half a word, as an input method spells it, finds no row.
        if (isFromTopMenu ? !isEdit : view.composing || stateOf(view.state).trigger !== 'input') return;
        // Whoever moves the caret away, or writes on after opening the menu from the toolbar, doesn't want it.
        const key = isEdit && !isFromTopMenu ? searchKey(view.state) : undefined;
        // Before the next key, but not in the middle of the view's update.
        if (key === undefined) queueMicrotask(closeInsertMenu);
        else if (key !== searchKey(before)) sendToMenu('searchKey', key);
      },
    }),
    /** Writing into the line that the add button made ends the menu. */
    appendTransaction(_transactions, before, after) {
      const { menuOpened, trigger } = stateOf(after);
      if (!menuOpened || trigger !== 'button') return null;
      if (blockAt(before)?.content.size || !blockAt(after)?.content.size) return null;
      noteLives.current.setTimeout(() => dispatchToStore(hideInsertMenu()));
      return after.tr.setMeta(pluginKeys.insertMenu, { menuOpened: false, placeHolderPos: null, type: null });
    },
    props: {
      handleTextInput(view, from, _to, text) {
        if (opensMenu(view, from, text)) open(view, from);
        return false;
      },
      handleKeyDown(_view, event) {
        if (event.key === 'Process' || !isShown()) return false;
        if (event.key === 'Escape') closeInsertMenu();
        const direction = directions[event.key];
        if (!direction) return false;
        if (!sendToMenu('direction', direction) && event.key === 'Enter') {
          // No row was chosen: the key is the text's.
          closeInsertMenu();
          return false;
        }
        event.preventDefault();
        return true;
      },
      handleDOMEvents: {
        compositionend(view) {
          if (isShown() && stateOf(view.state).trigger === 'input') queueMicrotask(() => lookForWord(view));
          return false;
        },
        mousedown(view) {
          if (view.editable && stateOf(view.state).menuOpened) closeInsertMenu();
          return false;
        },
        click(view, event) {
          if (!stateOf(view.state).menuOpened && !isShown()) return false;
          if ((event.target as Element).closest?.('.block-insert-handle')) event.preventDefault();
          else closeInsertMenu();
          return false;
        },
      },
      decorations(state) {
        const { placeHolderPos } = stateOf(state);
        if (placeHolderPos === null || !canWrite() || platform.getIsMobile()) return null;
        const widget = Decoration.widget(placeHolderPos + 1, placeholder, { key: 'insertplaceholder' });
        return DecorationSet.create(state.doc, [widget]);
      },
    },
  });
}
