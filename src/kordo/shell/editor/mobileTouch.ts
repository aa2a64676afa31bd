import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isTap } from '../../../common/dom/tapsPlaceCaret';
import { type Gesture, recogniseGestures } from '../../../common/dom/touchGestures';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';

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

/** A tap beside what a reader has selected unselects it, which the web view does no more once the press is prevented. */
function unselectBeside({ clientX, clientY }: MouseEvent): void {
  const shown = document.getSelection();
  if (shown?.type !== 'Range') return;
  const isOn = ({ left, right, top, bottom }: DOMRect) =>
    clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  if (![...shown.getRangeAt(0).getClientRects()].some(isOn)) shown.collapseToStart();
}

export function bindMobileCustomBlur(viewOfNote: () => EditorView, note: HTMLElement): void {
  if (!platform.getIsMobile()) return;
  note.addEventListener('mousedown', event => {
    const view = viewOfNote();
    if (!hidesKeyboard(event)) {
      beginAnew(view, note, event);
      return;
    }
    event.preventDefault();
    if (!view.editable) unselectBeside(event);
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
