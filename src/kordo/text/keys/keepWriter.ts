import { NodeSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { browserChecks } from '../../../common/dom/browserChecks';
import { keyToFocus } from '../../../common/dom/keyToFocus';
import { writesText } from '../../../common/dom/writesText';
import { platform } from '../../base/config/platform';
import { focusCaret } from '../../base/writer/focusCaret';

/**
 * Nobody writes any more. Left in the title or another field, the page's own selection would have the host's menu of a
 * picture copy and delete there.
 */
function stopWriting(): void {
  (document.activeElement as HTMLElement | null)?.blur();
  document.getSelection()?.removeAllRanges();
}

/** Fields that no letters go to. */
const wordless = ['checkbox', 'radio', 'range', 'button', 'submit', 'reset', 'file', 'color', 'image']
  .map(type => `[type=${type}]`)
  .join();

const takesLetters = (element: Element | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  (element.isContentEditable || (element.matches('input, textarea') && !element.matches(wordless)));

/** Here one reads and copies, or chooses: all keys are for what was pressed, and none for a place that isn't looked at. */
const ownKeys = '[role=menu], [role=menu] *, .nestedSelectable, .mobile-date td *';

/** What plays or slides is moved by these keys. All others are for the text. */
const slides = 'video, [role=slider], [type=range]';
const isForSlide = ({ key }: KeyboardEvent) =>
  /^(Arrow|Page|Home|End|Shift|Control|Alt|Meta|Tab| $)/.test(key);

const isNowhere = (element: Element | null) => !element || element === document.body;

/**
 * On phones the focus goes nowhere after a menu, a memo or a new picture. Whoever has a real keyboard types on: the keys
 * would be lost, and Safari's engine writes where the page's selection is, past the note's own keys. It takes the cells of
 * a selected column apart.
 */
function takeKeysOfPage(view: EditorView): () => void {
  const takeKey = (event: KeyboardEvent) => {
    // An open menu has answered its keys by now.
    if (event.defaultPrevented || event.target !== document.body || !view.editable) return;
    if (!/^(?:.|Enter|Backspace|Delete)$/u.test(event.key)) return;
    const { anchorNode } = document.getSelection()!;
    // A block that is tapped first of all is selected in the note alone.
    if (anchorNode ? !view.dom.contains(anchorNode) : !(view.state.selection instanceof NodeSelection))
      return;
    focusCaret(view);
    keyToFocus(event);
  };
  if (browserChecks.isWebKit || platform.getIsMobile()) document.addEventListener('keydown', takeKey);
  return () => document.removeEventListener('keydown', takeKey);
}

/**
 * Who writes, in the note or in a field beside it, writes on there after a press on anything that takes no letters
 * itself. The browser would give that the focus, and the next letters would be lost. What takes the focus on purpose
 * keeps it: a menu that has just opened, or its first entry. Answers what ends it.
 */
export function keepWriter(view: EditorView): () => void {
  let written: HTMLElement | null = null;
  let pressed: Node | undefined;
  /** The button of a question that had the keys: a press on the question's words leaves them to it. */
  let answering: HTMLElement | null = null;
  let timer = 0;

  const giveBack = (key?: KeyboardEvent) => {
    const { activeElement: focused } = document;
    const isSlide = focused?.matches(slides);
    if (isSlide && (!key || isForSlide(key))) return;
    const target = pressed;
    pressed = undefined;
    if (focused?.matches(ownKeys)) return;
    if (!written || !target || takesLetters(focused)) return;
    // A box to tick can be pressed by its label. What slides keeps the focus while buttons elsewhere are pressed.
    if (!isNowhere(focused) && !isSlide && !(focused!.closest('label') ?? focused!).contains(target)) return;
    // Text beside the note is selected to be copied.
    const selection = document.getSelection();
    if (selection && !selection.isCollapsed && !view.dom.contains(selection.anchorNode)) return;
    if (isNowhere(focused) && answering?.getClientRects().length) answering.focus({ preventScroll: true });
    // The app may have locked the note since.
    else if (written !== view.dom && takesLetters(written) && written.getClientRects().length)
      written.focus({ preventScroll: true });
    else if (view.editable) view.focus();
  };
  const isPhone = platform.getIsMobile();
  const onPress = ({ target }: Event) => {
    // The player of a video site keeps the focus while buttons elsewhere are pressed, and all keys.
    if (!isPhone && view.editable && document.activeElement instanceof HTMLIFrameElement) view.focus();
    // Under a finger the page would move to where one was, and the tap would miss what it was meant for.
    if (!isPhone) giveBack();
    const { activeElement: focused } = document;
    if (takesLetters(focused)) written = focused;
    else if (isNowhere(focused) && !isPhone) written = null;
    pressed = target as Node;
    const question = (target as Element).closest?.('[role=dialog], [role=alertdialog]');
    answering = question?.contains(focused) && !takesLetters(focused) ? (focused as HTMLElement) : null;
  };
  /** A button needn't have the focus even for the time of the press. */
  const keepFocus = (event: Event) => {
    const { activeElement: focused } = document;
    const isInNote =
      focused instanceof HTMLElement && focused.isContentEditable && view.dom.contains(focused);
    if (isInNote && event.target instanceof Element && event.target.closest('button')) event.preventDefault();
  };
  /** On a phone the title, or code, would keep the keys from a block that is tapped: Backspace would go on deleting there. */
  const leaveField = () => {
    const { activeElement: focused } = document;
    // Whoever has tapped into a text is there. What takes the focus from now on, such as the app, does so on purpose.
    if (takesLetters(focused) && (focused !== written || focused.contains(pressed!))) {
      written = focused;
      pressed = undefined;
      return;
    }
    const { selection } = view.state;
    const block = selection instanceof NodeSelection ? view.nodeDOM(selection.from) : null;
    if (!written || written === view.dom || !block?.contains(pressed!) || block.contains(written)) return;
    if (isNowhere(focused) || focused === written) stopWriting();
    written = view.dom;
  };
  // What was pressed answers first.
  const onClick = () => {
    clearTimeout(timer);
    timer = window.setTimeout(isPhone ? leaveField : giveBack);
  };

  /** Tab has led to a button of a selected block: what that doesn't answer itself is for the note. */
  const tabbedButton = () => {
    const { activeElement: focused } = document;
    const isOne = focused?.matches('#vq-note button, [role=toolbar] button') && !focused.matches(ownKeys);
    return isOne && view.editable ? (focused as HTMLElement) : null;
  };
  const leaveButton = (event: KeyboardEvent) => {
    const focused = tabbedButton();
    if (!focused) return;
    if (writesText(event)) view.focus();
    else if (event.key === 'Enter' || event.key === ' ') {
      written = view.dom;
      pressed = focused;
    }
  };

  /** The next key may be there before the timer. */
  const onKey = (event: Event) => {
    giveBack(event as KeyboardEvent);
    leaveButton(event as KeyboardEvent);
    keyToFocus(event as KeyboardEvent);
  };

  /** Some buttons answer these. Else who means to leave the block would write over it. */
  const onUnanswered = (event: Event) => {
    const { key } = event as KeyboardEvent;
    if (event.defaultPrevented || !/^(?:Arrow|Home$|End$|Escape$)/.test(key) || !tabbedButton()) return;
    view.focus();
    keyToFocus(event as KeyboardEvent);
  };

  const heard: [type: string, hear: (event: Event) => void, isFirst: boolean][] = [
    ['mousedown', onPress, true],
    ['keydown', onKey, true],
    ['keydown', onUnanswered, false],
    ['click', onClick, true],
  ];
  // On a phone the focus would bring the keyboard back up, which goes for a press beside the text.
  if (!isPhone) heard.push(['mousedown', keepFocus, false]);
  for (const [type, hear, isFirst] of heard) document.addEventListener(type, hear, isFirst);
  const leavePage = takeKeysOfPage(view);
  return () => {
    leavePage();
    clearTimeout(timer);
    for (const [type, hear, isFirst] of heard) document.removeEventListener(type, hear, isFirst);
  };
}
