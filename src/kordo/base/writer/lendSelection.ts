import { NodeSelection, Selection, TextSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import type { EditorView } from 'prosemirror-view';
import { keyToFocus } from '../../../common/dom/keyToFocus';
import { type KeptRange, keepRange } from '../document/keptRanges';
import { noteLives } from '../editor/noteLives';
import { insertIntoTextInput, type TextField } from '../page/textFields';
import { LentCells, lendCells } from '../tables/LentCells';

/** Keys that only hold others, copy (C, X) or format (B, I, U) concern the block. Other alphabets share only the codes. */
const leavesBlock = ({ key, keyCode, ctrlKey, metaKey }: KeyboardEvent) =>
  !/^(?:Shift|Control|Alt|Meta|CapsLock)$/.test(key) &&
  !((ctrlKey || metaKey) && [66, 67, 73, 85, 88].includes(keyCode));

/** An arrow beside the text only leaves the selection: it doesn't go on from there. */
const leavesSelection = ({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  /^Arrow(?:Left|Right)$/.test(key) && !(shiftKey || ctrlKey || altKey || metaKey);

let lent: { end(): void; giveBack(isForStep?: boolean): boolean } | undefined;

/** Before something is put into the note: it would take the place of a block that was only copied. */
export const giveSelectionBack = (): void => void lent?.giveBack();

/** Before a step back or on: the history would keep the selection as one that was chosen. It goes on being lent. */
export const leaveLentSelection = (): void => void lent?.giveBack(true);

/**
 * What a menu, or the assistant, is about to select, to copy or change it, has the selection only until the next key in
 * the note: that one goes where the writer was, which can be a field beside the text. It would replace that otherwise,
 * or what had been selected before.
 */
export function lendSelection(
  view: EditorView,
  selection = view.state.selection,
  field: TextField | null = null,
): void {
  if (!field && !(selection instanceof TextSelection)) return;
  lent?.end();
  const writer = keepRange(view, selection.to, selection.to);
  const life = noteLives.current;
  const end = () => {
    lent = undefined;
    writer.drop();
    pressedAt?.drop();
    for (const untie of ties) untie();
  };
  let pressedAt: KeptRange | undefined;
  const remember = () => {
    pressedAt?.drop();
    pressedAt = keepRange(view, view.state.selection.from, view.state.selection.to);
  };
  /** A press that only scrolls, or is refused, leaves selected what was, wherever others move that: it is still lent. */
  const hasChosen = () => {
    const { from, to } = view.state.selection;
    return !!pressedAt && (pressedAt.from !== from || pressedAt.to !== to);
  };
  const onPress = ({ target }: Event) => {
    if (hasChosen()) end();
    // One may press the menu's button again.
    else if (view.dom.contains(target as Node) && !(target as Element).closest('button')) remember();
  };
  const giveBack = (isForStep = false) => {
    const isLeft = hasChosen();
    if (!isForStep) end();
    const { tr, doc, selection } = view.state;
    if (isLeft || life.isOver || view.isDestroyed || selection.empty) return false;
    // Made a callout or code, the text is another: one writes on at its end.
    const place = writer.isGone ? selection.to : writer.to;
    // Code that gets the note's caret back takes the focus, too, if the note has it.
    if (!isForStep) field?.focus();
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(place), -1)));
    return true;
  };
  /** The keys of an open menu or form choose what it does. While a part of it closes, nothing has the focus. */
  const isForNote = ({ target }: Event) =>
    (view.hasFocus() || (target as Element).closest('.cm-content, .code-waiting')) &&
    !(target as Element).closest('[role=menu]');
  const onKey = (event: KeyboardEvent) => {
    const { selection } = view.state;
    const isBehind = selection instanceof TextSelection && !selection.empty && writer.to === selection.to;
    if (isBehind && isForNote(event) && leavesSelection(event)) end();
    else if (isForNote(event) && leavesBlock(event) && giveBack()) keyToFocus(event);
  };
  /** What is dictated or suggested comes without a key. */
  const onInput = (event: InputEvent) => {
    // WebKit deletes before it tells that a word begins.
    const beginsWord = event.inputType === 'deleteByComposition';
    if (!isForNote(event) || !(event.data || beginsWord) || !event.cancelable || !giveBack()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!event.data) return;
    if (field?.isConnected) insertIntoTextInput(field, event.data);
    else view.dispatch(view.state.tr.insertText(event.data).scrollIntoView());
  };
  /** Nor does a key begin each word that an input method composes, such as a dictated one. */
  const onWord = (event: Event) => {
    if (isForNote(event)) giveBack();
  };
  lent = { end, giveBack };
  const ties = [
    life.listen(window, 'beforeinput', event => onInput(event as InputEvent), true),
    life.listen(window, 'compositionstart', onWord, true),
    life.listen(window, 'pointerdown', onPress, true),
    life.listen(window, 'keydown', event => onKey(event as KeyboardEvent), true),
  ];
}

/**
 * Who ticks a box or sets a value while words or cells are selected, and writes on, doesn't mean to replace those. Words
 * don't stay selected, so that one sees where the next key goes.
 */
export function spareSelection(view: EditorView): void {
  const { selection, tr } = view.state;
  if (selection instanceof LentCells || selection instanceof NodeSelection || selection.empty) return;
  if (selection instanceof CellSelection) {
    view.dispatch(lendCells(tr));
    return;
  }
  view.dispatch(tr.setSelection(Selection.near(selection.$to, -1)));
  // On phones the tap has hidden the keyboard, and the view shows its caret only with that.
  if (!view.hasFocus()) getSelection()?.removeAllRanges();
}
