/*
 * Keeps the selection visible after the editor loses the focus. A transaction meta of type 'set'
 * or 'clear' drives the plugin state: a range becomes inline decorations, a caret becomes the word
 * 'set', which FakeCaret turns into an element on the page. Blurring sets the state for a range,
 * while a caret is remembered only on request, through the command or setVirtualSelection. Focus,
 * a mouse press or the end of a tap clears it.
 */
import { closeHistory } from 'prosemirror-history';
import { AllSelection, Plugin, type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { windowCoords } from '../../base/geometry/domGeometry';
import { storeSelectors } from '../../base/store/storeSelectors';
import styles from './virtualCursor.module.css';

export const virtualSelectionCommand: CommandModule = {
  execCommand({ value, state: { tr }, dispatch }) {
    // Any value but false turns it on, a missing one included. Closing the history keeps later
    // edits out of the undo step before.
    dispatch?.(withVirtualSelection(closeHistory(tr), value !== false));
    return true;
  },
};

/** A painted range, or the word for a caret that is remembered. */
type VirtualSelection = DecorationSet | 'set';

declare module '../../base/editor/pluginKeys' {
  interface PluginStates {
    virtualSelection: VirtualSelection;
  }
}

const stateOf = ({ state }: EditorView): VirtualSelection | undefined =>
  pluginKeys.virtualSelection.getState(state);

/**
 * Written into the decoration's style when it is painted, so a change of mode shows at the next
 * painting.
 */
function tint(): string {
  const isDark = storeSelectors.isDarkmodeEnabled();
  if (platform.getIsIos()) return isDark ? 'rgba(0,191,102,0.3)' : 'rgba(0,191,102,0.2)';
  return isDark ? 'rgba(0,129,194,.4)' : 'rgba(0,129,194,.2)';
}

const isCaret = (selection: Selection) => selection instanceof TextSelection && selection.empty;

/**
 * Takes the selection and document as the transaction leaves them. A cell selection has a range
 * for each cell, so each gets its own decoration.
 */
function paint({ selection, doc }: Transaction): VirtualSelection {
  if (isCaret(selection)) return 'set';
  const attrs = { class: 'virtual-selection', style: `background-color: ${tint()};` };
  return DecorationSet.create(
    doc,
    selection.ranges.map(({ $from, $to }) => Decoration.inline($from.pos, $to.pos, attrs)),
  );
}

/** Keeps showing the selection while the editor is without the focus, or ends that. */
export function withVirtualSelection(tr: Transaction, flag = true): Transaction {
  return tr.setMeta(pluginKeys.virtualSelection, { type: flag ? 'set' : 'clear' });
}

export function setVirtualSelection(flag = true): void {
  const view = getEditorInstance()?.view;
  view?.dispatch(withVirtualSelection(closeHistory(view.state.tr), flag));
}

function clear(view: EditorView): boolean {
  const shown = stateOf(view);
  // Compared by identity: this is the very object that init and 'clear' leave, so a further press
  // or focus dispatches nothing.
  if (view.editable && shown && shown !== DecorationSet.empty) {
    view.dispatch(withVirtualSelection(closeHistory(view.state.tr), false));
  }
  // False lets ProseMirror go on handling the event.
  return false;
}

/** A tap puts the caret into the text as it is drawn by the time that the finger is up. */
const clearBeforeTap = (view: EditorView, { pointerType }: PointerEvent) =>
  pointerType !== 'mouse' && clear(view);

function remember(view: EditorView): boolean {
  const { selection } = view.state;
  if (platform.getIsMobile() || !view.editable || selection.empty) return false;
  // Reads the state when it runs, not at the blur: after the delay below, an older transaction
  // might no longer apply.
  const set = () => view.dispatch(withVirtualSelection(closeHistory(view.state.tr)));
  // Selecting everything takes the focus away for a moment there.
  if (browserChecks.isMac && selection instanceof AllSelection) {
    // By then the view may be gone or have the focus back, and nothing must be painted.
    noteLives.current.setTimeout(() => {
      if (!view.isDestroyed && !view.hasFocus()) set();
    }, 100);
  } else set();
  return false;
}

/** The caret that the browser no longer draws. */
class FakeCaret {
  private element?: HTMLElement;

  update(view: EditorView): void {
    if (!view.editable) return;
    const { selection } = view.state;
    const isDue = stateOf(view) === 'set' && isCaret(selection);
    // Made once, when first due; afterwards only its class is toggled, until destroy removes it.
    if (isDue && !this.element) {
      this.element = document.createElement('div');
      this.element.className = styles.virtualCursor;
      ((view.dom as HTMLElement).offsetParent ?? document.body).append(this.element);
    }
    this.element?.classList.toggle(styles.show, isDue);
    if (!isDue || !this.element) return;
    const { top, bottom, left } = windowCoords(view, selection.head);
    const { style } = this.element;
    style.top = `${document.documentElement.scrollTop + top}px`;
    style.left = `${left}px`;
    style.height = `${bottom - top}px`;
  }

  destroy(): void {
    this.element?.remove();
  }
}

/** Shows which text a comment box or a tool will act on, while the editor is without the focus. */
export function virtualCursorPlugin(): Plugin<VirtualSelection> {
  return new Plugin<VirtualSelection>({
    key: pluginKeys.virtualSelection,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, shown) {
        const type = tr.getMeta(pluginKeys.virtualSelection)?.type;
        if (type === 'set') return paint(tr);
        if (type === 'clear') return DecorationSet.empty;
        // A painted range moves with the text: one from 5 to 9 becomes 7 to 11 when two characters
        // are inserted at 1. The word 'set' needs no mapping, as FakeCaret reads the current head.
        return shown instanceof DecorationSet && tr.docChanged ? shown.map(tr.mapping, tr.doc) : shown;
      },
    },
    view: () => new FakeCaret(),
    props: {
      decorations(state) {
        const editor = pluginKeys.editor.getState(state);
        // Hides the painting without dropping it: the state stays until it is cleared.
        if (editor?.focused || editor?.blurFromContextmenu) return null;
        const shown = pluginKeys.virtualSelection.getState(state);
        return shown instanceof DecorationSet ? shown : null;
      },
      handleDOMEvents: { pointerup: clearBeforeTap, mousedown: clear, focus: clear, blur: remember },
    },
  });
}
