import { TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { deepEqual } from '../../../common/data/deepEqual';
import { TextPress } from '../../../common/dom/TextPress';
import { debounce } from '../../../common/timing/debounce';
import { eventBus } from '../../base/config/eventBus';
import { platform } from '../../base/config/platform';
import { canWrite, noteLives } from '../../base/editor/noteLives';
import { HostNotifier } from '../../base/host/hostNotifier';
import { setActiveThreads, setComments, showOneNavbarAndHideOthers } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { storeSelectors } from '../../base/store/storeSelectors';
import { blockCommentsOf } from './commentAnchors';
import { getThreadIdsAtSelection } from './commentSelection';
import { ThreadStatus } from './commentStatus';
import { getThreadInfoList, sortThreadIdsByCreateTime, sortThreadsByFirstComment } from './threadRecords';

/** Until a caret that moves has settled. */
const settles = 200;

interface ManagerState {
  /** A finger is on the note. */
  touching?: boolean;
  notifyTimer?: ReturnType<typeof setTimeout>;
  /** The threads that the user is on. */
  _activeThreadId?: string[];
  /** The open threads that show in the note. */
  _displayComment?: Set<string>;
}

/** Knows which threads the user is on and which the note shows, and tells the host or the comment bar. */
class CommentManager {
  private view: EditorView | null = null;
  private state: ManagerState = {};

  setState<K extends keyof ManagerState>(key: K, value: ManagerState[K]): void {
    this.state[key] = value;
  }

  getState<K extends keyof ManagerState>(key: K): ManagerState[K] {
    return this.state[key];
  }

  private press?: TextPress;
  private barTimer?: ReturnType<typeof setTimeout>;

  /** Opening, the comment bar moves the note. */
  private tellCommentBar(ids: string[]): void {
    clearTimeout(this.barTimer);
    const { folded } = editorStore.getState().commentNavBar;
    if (ids.length && folded && this.press?.lasts)
      this.barTimer = setTimeout(() => this.tellCommentBar(ids), 50);
    else tellCommentBar(ids);
  }

  private readonly onTouchStart = ({ target }: Event) => {
    this.setState('touching', true);
    // What is touched may be drawn anew under the finger: only itself hears of the end then.
    for (const type of ['touchend', 'touchcancel'])
      target?.addEventListener(type, this.onTouchEnd, { once: true });
  };
  private readonly onTouchEnd = () => this.setState('touching', false);

  setView(view: EditorView | null): void {
    this.view = view;
    if (view && platform.getIsDesktop()) this.press = new TextPress(noteLives.current, view.dom);
    if (platform.getIsMobile()) view?.dom.addEventListener('touchstart', this.onTouchStart);
  }

  clear(): void {
    this.view?.dom.removeEventListener('touchstart', this.onTouchStart);
    clearTimeout(this.barTimer);
    clearTimeout(this.state.notifyTimer);
    this.updateDisplayComment.cancel();
    this.updateUIDisplayComment.cancel();
    this.view = null;
    this.state = {};
  }

  setActiveComment(ids: string[], notifyClient = true): void {
    const active = this.getActiveComment();
    if (ids.length && ids.every(id => active.includes(id))) return;
    // The comment bar needn't hear it at every key; a phone's host does, as it may show threads of its own accord.
    if (!ids.length && this.state._activeThreadId?.length === 0 && !platform.getIsMobile()) return;
    this.setState('_activeThreadId', ids);
    eventBus.trigger('clickViewDom', ids);
    if (!notifyClient) return;
    if (!platform.getIsMobile()) this.tellCommentBar(ids);
    else if (canWrite()) this.tellHostSoon();
  }

  getActiveComment(): string[] {
    return this.state._activeThreadId ?? [];
  }

  private tellHostSoon(): void {
    clearTimeout(this.state.notifyTimer);
    this.setState(
      'notifyTimer',
      setTimeout(() => this.tellHost(), settles),
    );
  }

  private tellHost(): void {
    if (!this.view || this.view.isDestroyed) return;
    const { state } = this.view;
    const ids = getThreadIdsAtSelection(state);
    if (!ids.length || !(state.selection instanceof TextSelection)) HostNotifier.send('deactiveThread', {});
    else if (this.state.touching) this.tellHostSoon();
    else if (editorStore.getState().mobileContainer.menus.state !== 'on')
      HostNotifier.send('activateThread', { threads: sortThreadIdsByCreateTime(ids) });
  }

  setDisplayComment(ids: Set<string>): void {
    this.setState('_displayComment', ids);
    if (platform.getIsDesktop()) this.updateUIDisplayComment();
  }

  getDisplayComment(): Set<string> {
    return this.state._displayComment ?? new Set();
  }

  _updateDisplayComment(): void {
    if (!this.view || this.view.isDestroyed) return;
    const shown = new Set<string>();
    this.view.state.doc.descendants(node => {
      for (const { type, attrs } of node.marks)
        if (type.name === 'comment' && attrs.id && attrs.status === ThreadStatus.CREATED) shown.add(attrs.id);
      for (const { id, info } of blockCommentsOf(node)) if (id && info?.resolved === false) shown.add(id);
    });
    this.setDisplayComment(shown);
  }

  /** Once in a while as long as the user writes. */
  readonly updateDisplayComment = debounce(() => this._updateDisplayComment(), settles, { maxWait: settles });

  readonly updateUIDisplayComment = debounce(
    () => {
      if (!this.view || this.view.isDestroyed || !storeSelectors.isNoteShared()) return;
      const shown = this.getDisplayComment();
      const threads = getThreadInfoList(this.view.state, 0, { atMention: true });
      const unresolved = sortThreadsByFirstComment(threads.filter(({ guid }) => shown.has(guid)));
      // Who writes in the note changes no comment: their bar needn't be drawn anew.
      if (!deepEqual(unresolved, editorStore.getState().commentNavBar.comments.unresolved))
        dispatchToStore(setComments({ unresolved }));
    },
    500,
    { leading: true, maxWait: 500 },
  );

  /** Who has just said something sees it there, and corrects that, not what stood there before. */
  showNow(): void {
    this.updateDisplayComment.flush();
    this.updateUIDisplayComment.flush();
  }

  /** The user presses words of threads. Where the caret was on them before, that tells nobody. */
  showPressed(ids: readonly string[]): void {
    const { folded } = editorStore.getState().commentNavBar;
    const active = this.getActiveComment();
    if (folded && ids.some(id => active.includes(id)) && !platform.getIsMobile()) this.tellCommentBar(active);
  }

  /** The text under the marks has another size. */
  updateCommentMark(): void {
    eventBus.trigger('setFontSize');
  }
}

function tellCommentBar(ids: string[]): void {
  dispatchToStore(setActiveThreads(ids.length ? ids : null));
  if (ids.length) dispatchToStore(showOneNavbarAndHideOthers('comment'));
}

export const commentManager = new CommentManager();
