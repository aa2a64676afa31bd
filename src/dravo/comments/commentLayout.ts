import { closest } from '../base/dom/walkNodes';
import type { CommentingState, CommentUiState } from '../base/editor/CommentingState';
import { ReadingPlace } from '../base/range/ReadingPlace';
import { renderComments } from '../base/store/ComponentManager';
import { threadAttribute } from './markerElement';
import { getRangePoint, markersIn, setMarkerStyle } from './markers';
import { inThreadOrder, isDraft, isWrittenIn } from './threads';

const widestCompact = 688;

export const isCompact = (): boolean => window.innerWidth <= widestCompact;

export const render = ({ ui }: CommentingState): void => renderComments({ ...ui } as CommentUiState);

/** The column has the open threads that have a place; the archive has the others. */
export function refreshThreads(state: CommentingState): void {
  const { threads, ui } = state;
  const all = Object.values(threads).sort(inThreadOrder);
  ui.threads = all.filter(
    thread => thread.y !== null && (!thread.comments[0]?.resolved || isWrittenIn(state, thread)),
  );
  if (ui.archive)
    ui.archive = {
      ...ui.archive,
      threads: all.filter(thread => thread.comments.length && !ui.threads!.includes(thread)),
    };
}

/** Gives the markers their styles and the threads their places. */
export function updateMarkers(state: CommentingState, root: HTMLElement): void {
  const markers = markersIn(root);
  const threads = Object.values(state.threads);
  for (const { id, active, comments } of threads)
    setMarkerStyle(comments[0]?.resolved ? 'none' : active ? 'active' : 'enabled', markers.get(id) ?? []);
  for (const thread of threads) {
    const [first] = markers.get(thread.id) ?? [];
    // Somebody is writing in its card.
    if (!first && (isDraft(thread) || isWrittenIn(state, thread))) continue;
    const caret = document.createRange();
    if (first) caret.setStart(first, 0);
    const { x, y } = first ? getRangePoint(caret) : { x: undefined, y: null };
    if (x !== thread.x || y !== thread.y) state.threads[thread.id] = { ...thread, x, y };
  }
  refreshThreads(state);
  render(state);
}

/** Makes room for the column beside the text. True: the page's layout has changed. */
export function changeColumnPaddingIfNeeded(state: CommentingState, root: HTMLElement): boolean {
  const { classList } = document.body;
  const { ui } = state;
  if (classList.contains('fullsize')) return false;
  const compact = isCompact();
  const hasThreads = Boolean(ui.threads?.length);
  const isWide = hasThreads && !compact && !ui.collapsed;
  if (
    classList.contains('pr80') === hasThreads &&
    classList.contains('pr-comments') === isWide &&
    ui.compact === compact
  )
    return false;
  // What one has pressed stays in its place: commented words, or where the caret is now.
  const words = root.querySelector(`[${threadAttribute}].active`);
  const place = new ReadingPlace(root);
  place.note(words ?? closest(document.getSelection()?.focusNode, 'vq-note *'));
  classList.toggle('pr80', hasThreads);
  classList.toggle('pr-comments', isWide);
  place.restore();
  ui.compact = compact;
  updateMarkers(state, root);
  return true;
}

export function layOut(state: CommentingState, root: HTMLElement): void {
  updateMarkers(state, root);
  changeColumnPaddingIfNeeded(state, root);
}

/** Puts the button for a new comment beside the range, or takes it away. True: that is a change. */
export function layoutAdder(state: CommentingState, range?: Range): boolean {
  const focusY = range && getRangePoint(range).y;
  if (focusY === state.ui.focusY) return false;
  state.ui.focusY = focusY;
  render(state);
  return true;
}
