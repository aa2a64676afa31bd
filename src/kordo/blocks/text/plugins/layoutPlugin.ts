import { Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { unobserved } from '../../../base/editor/frameworkInternals';

/** So many blocks at once are laid out with the page. */
const most = 300;
const perSlice = 1000;

const mark = 'laid-out-later';

/** Only where the web view keeps the text in place while heights above it become known. */
const canWait = CSS.supports('overflow-anchor', 'auto') && 'requestIdleCallback' in globalThis;

/** Many blocks come at once: a long note opens, or a long text is pasted. */
interface Growth {
  /** Those that the view has made for it. */
  readonly blocks: HTMLElement[];
  isDrawn: boolean;
}

const growthBy = (count: number): Growth => ({ blocks: [], isDrawn: !canWait || count <= most });

const layoutKey = new PluginKey<Growth>('layout');

/** A block's view hands over its element before that is in the page. */
export function mayLayOutLater(view: EditorView, block: HTMLElement): void {
  const growth = layoutKey.getState(view.state);
  if (!growth || growth.isDrawn) return;
  block.classList.add(mark);
  growth.blocks.push(block);
}

class LaterLayout {
  private waiting: HTMLElement[] = [];

  constructor(private readonly view: EditorView) {
    this.update(view);
  }

  update(view: EditorView): void {
    const growth = layoutKey.getState(view.state)!;
    if (!growth.isDrawn) {
      growth.isDrawn = true;
      // What is on screen comes first.
      if (!this.waiting.length) requestAnimationFrame(() => this.continueSoon());
      this.waiting = this.waiting.concat(growth.blocks);
    }
    if (this.waiting.length) this.layOutCaret(view);
  }

  /** What is typed into a block before its first layout would land outside of its text. */
  private layOutCaret(view: EditorView): void {
    const { $from, $to } = view.state.selection;
    for (const $end of [$from, $to]) {
      const block = $end.depth ? view.nodeDOM($end.before(1)) : null;
      if (block instanceof HTMLElement && block.classList.contains(mark)) this.layOut([block]);
    }
  }

  private continueSoon(): void {
    requestIdleCallback(() => {
      if (this.view.isDestroyed) return;
      this.layOut(this.waiting.splice(0, perSlice));
      if (this.waiting.length) this.continueSoon();
    });
  }

  private layOut(blocks: readonly HTMLElement[]): void {
    unobserved(this.view, () => {
      for (const block of blocks) block.classList.remove(mark);
    });
  }
}

/**
 * A long note opens by what is on screen; the browser lays out the rest while it is idle. It doesn't go on passing
 * over what is out of sight: to find out what that is would cost each Enter more than the layout does.
 */
export const layoutPlugin = () =>
  new Plugin<Growth>({
    key: layoutKey,
    state: {
      init: (_config, { doc }) => growthBy(doc.childCount),
      apply: (tr, growth) => {
        const added = tr.doc.childCount - tr.before.childCount;
        return added > most ? growthBy(added) : growth;
      },
    },
    view: view => new LaterLayout(view),
  });
