/*
 * Lets editor code drive the page's panels by plain function calls. A state comes in, a creator
 * from the actions module wraps it, and `dispatch` hands it to the slices. Nothing comes back to
 * the caller, since `void` drops what `dispatch` returns.
 */
import type { CommentUiState } from '../editor/CommentingState';
import type { StatusBar } from '../editor/statusBar';
import type { TasksState } from '../tasks/TasksState';
import * as actions from './actions';
import { dispatch } from './pageStore';
import type { LinkGraph } from './slices/biDirectionalLink';
import type { NavbarState } from './slices/navBar';
import type { PlaceholderState } from './slices/placeholder';
import type { PopoverMenuState } from './slices/popoverMenu';
import type { PreviewState } from './slices/preview';

// How code that is no component says what the page's components show.

export const renderComments = (state: CommentUiState | null): void =>
  void dispatch(actions.setCommentState(state));
export const renderCounter = (show: boolean): void => void dispatch(actions.showCounter(show));
/**
 * The spread hands over a new object at each call, so a caller may change its own `StatusBar` and
 * pass it again. Only own properties get into the copy, not methods or getters of a prototype.
 */
export const renderStatusBar = (state: StatusBar): void =>
  void dispatch(actions.setStatusBarState({ ...state }));
export const renderPreview = (state: PreviewState | null): void =>
  void dispatch(actions.setPreviewState(state));
export const renderTasks = (state: TasksState): void => void dispatch(actions.setTasksState({ ...state }));
export const renderPlaceholder = (state: PlaceholderState): void =>
  void dispatch(actions.setPlaceholderState(state));
export const renderNavbar = (state: Partial<NavbarState>): void =>
  void dispatch(actions.setNavbarState(state));
export const showBidirectional = (graph: LinkGraph): void =>
  void dispatch(actions.showBiDirectionalLinkPage(graph));
export const loadBidirectional = (graph: LinkGraph): void =>
  void dispatch(actions.loadBiDirectionalLinkPage(graph));
/**
 * The time comes first in the literal, so a `popoverOpenTime` in the given state wins over the
 * present moment.
 */
export const renderPopoverMenu = (state: PopoverMenuState): void =>
  void dispatch(actions.setPopoverMenuState({ popoverOpenTime: Date.now(), ...state }));
