/*
 * Draws a comment mark as two nested spans: the outer one carries the classes and attributes of
 * the thread, the inner one holds the text and the class of its heading. The state is applied once
 * on construction; later changes come over the event bus, where both handlers run late. Each
 * handler first asks shouldRemoveObserver, which ends the subscriptions once the span has left the
 * editor.
 */
import type { Mark } from 'prosemirror-model';
import type { EditorView, MarkView } from 'prosemirror-view';
import { localStore } from '../../../common/storage/localStore';
import { debounce } from '../../../common/timing/debounce';
import { eventBus } from '../../base/config/eventBus';
import { ThreadStatus } from './commentStatus';
import './commentMarks.css';

const usualSize = 14;

/** The class that fits the line under the text to its size. */
function sizeClass(size: number): string | null {
  if (size <= usualSize) return null;
  const steps = [
    [20, 1],
    [30, 1.15],
    [40, 1.2],
    [50, 1.3],
    [72, 1.34],
    [Number.POSITIVE_INFINITY, 1.38],
  ];
  // The first limit above the size wins, and a limit itself belongs to the next step. So 18 gives
  // f18, 20 gives 20 / 1.15 and f17, and 24 gives 24 / 1.15 = 20.87 and f21.
  const [, divisor] = steps.find(([below]) => size < below)!;
  return `f${Math.round(size / divisor)}`;
}

/** Text that a thread is about. */
export class commentMarkView implements MarkView {
  readonly dom = document.createElement('span');
  readonly contentDOM = this.dom.appendChild(document.createElement('span'));

  constructor(
    readonly mark: Mark,
    readonly view: EditorView,
    readonly inline: boolean,
    { selectedThreadIds = [] }: { selectedThreadIds?: readonly string[] } = {},
  ) {
    this.init(selectedThreadIds);
    // The span isn't in the editor while it is being built, which updateFontSize would take for a
    // view that was removed.
    setTimeout(() => this.updateFontSize());
    eventBus.on('clickViewDom', this.selectedComment);
    eventBus.on('setFontSize', this.updateFontSize);
  }

  init(selectedThreadIds: readonly string[]): void {
    const { id, status } = this.mark.attrs;
    const { dom } = this;
    if (status !== ThreadStatus.DELETE) {
      dom.classList.add('vq-comment-text');
      dom.classList.toggle('selectedComment', selectedThreadIds.includes(id));
      dom.classList.toggle('open', status === ThreadStatus.CREATED);
      const isResolved = status === ThreadStatus.RESOLVED;
      dom.classList.toggle('resolved', isResolved);
      // A resolved thread gets `show` only where the local store says `dev`.
      dom.classList.toggle('show', isResolved && localStore.getItem('env') === 'dev');
    }
    dom.setAttribute('thread-id', String(id));
    dom.setAttribute('thread-status', String(status));
    dom.setAttribute('spellcheck', 'false');
    this.contentDOM.className = 'f14';
  }

  /**
   * The classes set here would otherwise reach ProseMirror as changes of the content. Changes of
   * text still count.
   */
  ignoreMutation(mutation: { type: string; target: Node }): boolean {
    return (
      mutation.type === 'attributes' && (mutation.target === this.dom || mutation.target === this.contentDOM)
    );
  }

  destroy(): void {
    this.updateFontSize.cancel();
    this.stopListening();
  }

  private stopListening(): void {
    eventBus.off('clickViewDom', this.selectedComment);
    eventBus.off('setFontSize', this.updateFontSize);
  }

  /**
   * Asking has an effect: when the answer is true, both handlers are already off the bus.
   */
  shouldRemoveObserver(): boolean {
    if (!this.view.isDestroyed && this.view.dom.contains(this.dom)) return false;
    this.stopListening();
    return true;
  }

  removeFontSizeClass(): void {
    const known = [...this.dom.classList].find(name => /^f\d{1,2}$/.test(name));
    if (known) this.dom.classList.remove(known);
  }

  readonly updateFontSize = debounce(() => {
    if (this.shouldRemoveObserver()) return;
    const heading = this.dom.closest('h1, h2, h3, h4, h5, h6, vq-note');
    this.contentDOM.className = /^H\d$/.test(heading?.tagName ?? '') ? heading!.tagName.toLowerCase() : 'f14';
    // The inner class follows the heading whatever the status is; the size class is kept up for
    // open threads only.
    if (this.mark.attrs.status !== ThreadStatus.CREATED) return;
    // A span without a font size of its own counts as 0, so usualSize wins below.
    const sizes = [...this.dom.querySelectorAll('span')].map(
      span => Number.parseFloat(span.style.fontSize) || 0,
    );
    this.removeFontSizeClass();
    const name = sizeClass(Math.max(usualSize, ...sizes));
    if (name) this.dom.classList.add(name);
  }, 20);

  readonly selectedComment = (ids: readonly string[] = []): void => {
    setTimeout(() => {
      if (!this.shouldRemoveObserver())
        this.dom.classList.toggle('selectedComment', ids.includes(this.mark.attrs.id));
    }, 100);
  };
}
