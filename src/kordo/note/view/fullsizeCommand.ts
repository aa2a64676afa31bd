/*
 * Gives the window to the block that the state names as sender, and takes it back. Opening pins
 * the editor to the given bounds, locks access and calls the sender's handler; closing undoes this
 * and then calls the handler. The state holds sender, pending and enabled, while this module keeps
 * the scroll offset and the release function, so there is room for one opening at a time.
 */
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { editorConfig } from '../../base/config/editorConfig';
import { noteLives } from '../../base/editor/noteLives';
import { fullsizeHandlers, fullsizeState, updateFullsize } from '../../base/resources/fullsizeHandlers';
import { focusEditor } from '../selection/focusCommands';

const log = getLogger('fullsize');

/**
 * The inline styles that open sets and leaveWindow empties again. A style added there must be
 * listed here, or it stays on the editor.
 */
const boxStyles = ['position', 'overflow', 'top', 'left', 'width', 'height'] as const;
let scrollToRestore = 0;

let untie: (() => void) | undefined;

function leaveWindow(view: EditorView): void {
  untie?.();
  for (const name of boxStyles) view.dom.style[name] = '';
  document.body.classList.remove('fullsize');
}

/**
 * Scrolling comes last, so that a jump caused by the focus doesn't stand.
 */
function restore(view: EditorView): void {
  leaveWindow(view);
  if (editorConfig.getConfig()?.activeAfterSetup) focusEditor(view.state, view);
  (document.scrollingElement ?? document.body).scrollTop = scrollToRestore;
}

type Bounds = Record<'top' | 'left' | 'width' | 'height', number>;

function open(view: EditorView, bounds?: Bounds): boolean {
  const { enabled, sender = '', senderData, scrollY = 0 } = fullsizeState(view);
  if (enabled) {
    log.warn('Fullsize is already open. Blocking request.');
    return false;
  }
  const handler = fullsizeHandlers[sender];
  if (!handler?.open) {
    log.warn(`No fullsize open handler for sender: ${sender}`);
    return false;
  }
  const { style } = view.dom;
  Object.assign(style, { position: 'fixed', overflow: 'hidden' });
  // A missing bound becomes 0px, so without bounds the box has no width or height.
  for (const name of ['top', 'left', 'width', 'height'] as const) style[name] = `${bounds?.[name] ?? 0}px`;
  document.body.classList.add('fullsize');
  scrollToRestore = scrollY;
  const { current: life } = noteLives;
  const unlock = life.access.lock();
  // If the note ends while open, only the window is given back; focus and scroll offset are left
  // alone, unlike in restore.
  const leave = life.onEnd(() => leaveWindow(view));
  untie = () => {
    leave();
    unlock();
  };
  const opened = handler.open(view, senderData);
  updateFullsize(view, { pending: false, enabled: opened });
  if (opened) return true;
  log.warn(`Fullsize open handler returned unsuccessfully for sender: ${sender}`);
  restore(view);
  return false;
}

function close(view: EditorView): boolean {
  const { enabled, sender = '', senderData } = fullsizeState(view);
  if (!enabled) {
    log.warn('Fullsize is already closed. Blocking request.');
    return false;
  }
  // Comes before the handler is looked up, so styles and lock are undone even for a sender that
  // has no close handler.
  restore(view);
  const handler = fullsizeHandlers[sender];
  if (!handler?.close) {
    log.warn(`No fullsize close handler for sender: ${sender}`);
    return false;
  }
  const closed = handler.close(view, senderData);
  // Counts as closed whatever the handler returned. Its result only decides the warning and the
  // return value.
  updateFullsize(view, { pending: false, enabled: false });
  if (!closed) log.warn(`Fullsize close handler returned unsuccessfully for sender: ${sender}`);
  return closed;
}

/** The host's answer to a request for the whole window. */
export const fullsizeCommand: CommandModule<{ action?: string; bounds?: Bounds }> = {
  execCommand({ value, view }) {
    if (!value || !view) return false;
    if (!fullsizeState(view).sender) {
      log.warn('Fullsize is missing request owner.');
      return false;
    }
    if (value.action === 'open') return open(view, value.bounds);
    if (value.action === 'close') return close(view);
    log.warn(`Invalid action specified for fullsize: ${value.action}`);
    return false;
  },
  queryCommandValue: ({ view }) => !!fullsizeState(view).enabled,
  // Stricter than execCommand: it also wants a pending request and, for opening, bounds.
  queryCommandEnabled({ value, view }) {
    const { enabled, pending, sender = '' } = fullsizeState(view);
    const handler = fullsizeHandlers[sender];
    if (value?.action === 'open') return !enabled && !!pending && !!value.bounds && !!handler?.open;
    return value?.action === 'close' && !!enabled && !!pending && !!handler?.close;
  },
};
