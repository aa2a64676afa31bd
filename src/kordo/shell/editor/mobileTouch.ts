import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isTap } from '../../../common/dom/tapsPlaceCaret';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { rangeFromPoint } from '../../base/geometry/domGeometry';
import { isMainPress } from '../../base/page/isMainPress';
import { type Gesture, recogniseGestures } from '../../base/page/touchGestures';

/** Systems whose web view sends no click after the tap's mouse-over. */
const lacksClicks = /^((12\.[0-1])|(1[0-1]\.(\d+))|([\d]\.(\d+)))/;

/** A tap on a part that can't be edited hides the keyboard, unless a control there needs it to stay. */
function hidesKeyboard(event: Event): boolean {
  const path = event.composedPath().filter(target => target instanceof Element);
  const has = (name: string) => path.some(element => element.getAttribute(name) === 'false');
  return !has('preventhidekeyboard') && has('contenteditable');
}

/**
 * The web view tells no caret that a tap puts where it last had one, or into what it shows as selected. The editor would
 * go on with what a sheet, a menu or the app has selected since: the next letter would replace it, or go there.
 */
function beginAnew({ state: { selection } }: EditorView, note: HTMLElement, press: MouseEvent): void {
  const { target } = press;
  const field = target instanceof Element && target.closest('[contenteditable]');
  const shown = document.getSelection();
  const hasCaret = selection instanceof TextSelection && selection.empty;
  // Elsewhere the system itself puts the caret into text that has the focus, and may have done so by now.
  // A mouse drags what is selected, or opens its menu.
  const mayKeep = hasCaret || !platform.getIsAndroid() || !isTap(press);
  // Code is a field of its own.
  if (field === document.activeElement ? mayKeep : field !== note) return;
  if (note.contains(shown?.anchorNode ?? null)) shown?.removeAllRanges();
}

/**
 * The caret that a tap puts into a text unless its press is prevented. In a note that is read nobody sees it, but there
 * one writes once the app answers the tap by unlocking the note, and nothing stays selected.
 */
function putReadersCaret({ clientX, clientY, target }: MouseEvent): void {
  const shown = document.getSelection();
  // Code has a caret of its own.
  const isCode = target instanceof Element && target.closest('.codeblock-root');
  const place = isCode ? null : rangeFromPoint(clientX, clientY);
  if (place) shown?.collapse(place.startContainer, place.startOffset);
  else if (shown?.rangeCount) shown.collapseToStart();
}

export function bindMobileCustomBlur(viewOfNote: () => EditorView, note: HTMLElement): void {
  if (!platform.getIsMobile()) return;
  note.addEventListener('mousedown', event => {
    const view = viewOfNote();
    if (!hidesKeyboard(event)) {
      beginAnew(view, note, event);
      return;
    }
    // In a note that is read the mouse of a tablet selects words, as on a desktop.
    if (!view.editable && platform.getIsAndroid() && !isTap(event)) return;
    event.preventDefault();
    // The other button of a tablet's mouse opens the menu of what is selected.
    if (!view.editable && isMainPress(event)) putReadersCaret(event);
    for (const plugin of view.state.plugins)
      plugin.props.handleDOMEvents?.mousedown?.call(plugin, view, event);
    note.blur();
  });
  if (!lacksClicks.test(editorConfig.getConfig().env.osVersion)) return;
  note.addEventListener('mouseover', event => {
    const { screenX, screenY, clientX, clientY, cancelable, composed, view: window } = event;
    const click = new MouseEvent('click', {
      bubbles: true,
      cancelable,
      composed,
      view: window,
      screenX,
      screenY,
      clientX,
      clientY,
    });
    if (hidesKeyboard(event)) note.blur();
    event.target?.dispatchEvent(click);
  });
}

function followTouches(view: EditorView, note: HTMLElement): void {
  const remember = ({ target }: Event) => {
    view.latestTouchInText =
      target instanceof Element && note.contains(target) && !target.closest('[contenteditable="false"]');
  };
  document.addEventListener('pointerdown', remember, { capture: true, passive: true });
  noteLives.onEveryEnd(() => {
    view.latestTouchInText = false;
  });
}

/** Offers taps and presses to the plugins, until one has handled them. */
export function initMobileTapEvent(view: EditorView, note: HTMLElement): void {
  if (!platform.getIsMobile()) return;
  const offer = (property: 'handleTap' | 'doubleTap' | 'handleLongTap') => (gesture: Gesture) => {
    view.someProp(property, handle => handle(view, gesture));
  };
  followTouches(view, note);
  recogniseGestures(note, {
    tap: offer('handleTap'),
    doubleTap: offer('doubleTap'),
    press: offer('handleLongTap'),
  });
}
