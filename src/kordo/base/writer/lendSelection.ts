import { Selection, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { keepRange } from '../document/keptRanges';
import { noteLives } from '../editor/noteLives';

/** Keys that only hold others, and a second copy, concern the block. */
const leavesBlock = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  !/^(?:Shift|Control|Alt|Meta|CapsLock)$/.test(key) && !((ctrlKey || metaKey) && /^[cx]$/i.test(key));

let giveBack: (() => boolean) | undefined;

/** Before something is put into the note: it would take the place of a block that was only copied. */
export const giveSelectionBack = (): void => void giveBack?.();

/**
 * A block or cells that a menu is about to select, to copy or change them, have the selection only until the next key:
 * that one goes where the writer was. It would replace them otherwise, or what had been selected before.
 */
export function lendSelection(view: EditorView, selection = view.state.selection): void {
  if (!(selection instanceof TextSelection)) return;
  const writer = keepRange(view, selection.to, selection.to);
  const life = noteLives.current;
  const end = () => {
    if (giveBack === toWriter) giveBack = undefined;
    writer.drop();
    for (const untie of ties) untie();
  };
  const onPress = ({ target }: MouseEvent) => {
    // One may press the menu's button again.
    if (!(target instanceof Element && target.closest('button'))) end();
  };
  const toWriter = () => {
    end();
    if (life.isOver || writer.isGone || view.state.selection.empty || !view.hasFocus()) return false;
    const { tr, doc } = view.state;
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(writer.to), -1)));
    return true;
  };
  const onKey = (event: KeyboardEvent) => {
    // The keys of an open menu choose what it does. While a part of it closes, nothing has the focus.
    const isForMenu = (event.target as Element).matches?.('body, [role=menu], [role=menu] *');
    if (isForMenu || !leavesBlock(event) || !toWriter()) return;
    const target = document.activeElement;
    if (!target || target === event.target) return;
    // The browser writes where the focus is now, but the key's listeners were found before.
    event.stopImmediatePropagation();
    if (!target.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
  };
  /** What is dictated or suggested comes without a key. */
  const onInput = (event: InputEvent) => {
    if (!event.data || !event.cancelable || !toWriter()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    view.dispatch(view.state.tr.insertText(event.data).scrollIntoView());
  };
  giveBack = toWriter;
  const ties = [
    life.listen(window, 'beforeinput', event => onInput(event as InputEvent), true),
    life.listen(window, 'mousedown', event => onPress(event as MouseEvent), true),
    life.listen(window, 'keydown', event => onKey(event as KeyboardEvent), true),
  ];
}
