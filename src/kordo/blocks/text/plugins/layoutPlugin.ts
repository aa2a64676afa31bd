import { Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { unobserved } from '../../../base/views/unobserved';

/** Notes up to this length are laid out at once. */
const longNote = 300;
const perSlice = 1000;

const mark = 'laid-out-later';

/** Only where the web view keeps the text in place while heights above it become known. */
const canWait = CSS.supports('overflow-anchor', 'auto') && 'requestIdleCallback' in globalThis;

interface Opening {
  /** The blocks that were made for a long note, until its first layout. */
  readonly blocks: HTMLElement[];
  isDrawn: boolean;
}

const layoutKey = new PluginKey<Opening>('layout');

/** A block's view hands over its element before that is in the page. */
export function mayLayOutLater(view: EditorView, block: HTMLElement): void {
  const opening = layoutKey.getState(view.state);
  if (!opening || opening.isDrawn) return;
  block.classList.add(mark);
  opening.blocks.push(block);
}

class LaterLayout {
  constructor(
    private readonly view: EditorView,
    private readonly blocks: HTMLElement[],
  ) {
    this.update(view);
    this.continue();
  }

  /** What is typed into a block before its first layout would land outside of its text. */
  update(view: EditorView): void {
    if (!this.blocks.length) return;
    const { $from, $to } = view.state.selection;
    for (const $end of [$from, $to]) {
      const block = $end.depth ? view.nodeDOM($end.before(1)) : null;
      if (block instanceof HTMLElement && block.classList.contains(mark)) this.layOut([block]);
    }
  }

  private continue(): void {
    if (!this.blocks.length) return;
    requestIdleCallback(() => {
      if (this.view.isDestroyed) return;
      this.layOut(this.blocks.splice(0, perSlice));
      this.continue();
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
  new Plugin<Opening>({
    key: layoutKey,
    state: {
      init: (_config, { doc }) => ({ blocks: [], isDrawn: !canWait || doc.childCount <= longNote }),
      apply: (_tr, opening) => opening,
    },
    view(view) {
      const opening = layoutKey.getState(view.state)!;
      opening.isDrawn = true;
      return new LaterLayout(view, opening.blocks);
    },
  });
