import type { Node } from 'prosemirror-model';
import { Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { unobserved } from '../../base/editor/frameworkInternals';
import { putOffLayout } from '../../base/geometry/pendingLayout';
import { keepingPlace } from '../../base/geometry/readingPlace';
import { whenIdle } from '../../base/views/VisibilityObserver';
import { FarBlocks, isFar } from './FarBlocks';
import { PlaceKeeper } from './PlaceKeeper';

/** So many blocks at once are laid out with the page. */
const most = 300;
const perSlice = 1000;
/** A note of so many blocks stays laid out whole. */
const ordinary = 2000;
/** So many blocks may come back or be drawn anew before it is worth looking for far ones. */
const slack = 200;

/** A window that is being resized rests for so long before far blocks are measured again. */
const resizePause = 300;

/** A page that is never idle gets there too. */
const longestWait = 1000;

const mark = 'laid-out-later';
/** As in the style sheet: those that do their own layout are left to it. */
const textBlocks = '.p, .heading, ol, ul, vq-blockquote';

/** Only where the web view keeps the text in place while heights above it become known. */
const canWait = CSS.supports('(overflow-anchor: auto) and (contain-intrinsic-height: auto 1px)');

/** So many are measured in one go when their height was a guess, and only once who scrolls or writes has rested. */
const perMeasuring = 300;
const rest = 150;

/** Whether far blocks are put away. */
const isVeryLong = (doc: Node): boolean => doc.childCount > ordinary;

/** Many blocks come at once: a long note opens, or a long text is pasted. */
interface Growth {
  /** Those that the view has made for it. */
  readonly blocks: HTMLElement[];
  isDrawn: boolean;
  /** How many it has made since. */
  made: number;
}

const growthBy = (count: number, doc: Node): Growth => {
  const isDrawn = count <= most || !(canWait || isVeryLong(doc));
  return { blocks: [], isDrawn, made: 0 };
};

const layoutKey = new PluginKey<Growth>('layout');

/** A block's view hands over its element before that is in the page. */
export function mayLayOutLater(view: EditorView, block: HTMLElement): void {
  const growth = layoutKey.getState(view.state);
  if (!growth) return;
  if (growth.isDrawn) growth.made++;
  else {
    if (canWait) block.classList.add(mark);
    growth.blocks.push(block);
  }
}

class LaterLayout {
  readonly far: FarBlocks;
  private readonly place: PlaceKeeper;
  private waiting: Element[] = [];
  /** Far blocks keep the heights that they had in another column or font, or a guess. */
  private areHeightsStale = false;
  /** The height of those that wait is a guess. */
  private isGuessed = false;
  private pause?: ReturnType<typeof setTimeout>;
  private takeBack?: () => void;
  private isLong = false;
  /** How many blocks the selection spans: all of them are laid out. */
  private selected = 0;
  private frame = 0;
  private isSoon = false;
  private lastActed = 0;
  private isGone = false;

  constructor(private readonly view: EditorView) {
    this.far = new FarBlocks(view);
    // A note that has just become a shared one gets other plugins, and all of it is laid out.
    this.far.returned = slack;
    this.place = new PlaceKeeper(view, this.onReshaped);
    window.addEventListener('scroll', this.followWindow, { passive: true, capture: true });
    window.addEventListener('resize', this.followWindow);
    this.update(view);
  }

  update(view: EditorView): void {
    this.lastActed = performance.now();
    const growth = layoutKey.getState(view.state)!;
    const wasLong = this.isLong;
    this.isLong = isVeryLong(view.state.doc);
    if (!growth.isDrawn) {
      growth.isDrawn = true;
      const blocks = growth.blocks.splice(0);
      this.waiting = this.waiting.concat(canWait ? blocks : this.guess(blocks));
      this.takeBack = putOffLayout(this.finish);
    }
    if (this.waiting.length) this.layOutCaret(view);
    const { $from, $to } = view.state.selection;
    const selected = $to.index(0) - $from.index(0);
    // Those that it lets go may be far again.
    if (this.isLong) this.far.returned += Math.max(0, this.selected - selected);
    this.selected = selected;
    if (this.isLong && this.far.lacks('nearSelection')) this.far.bringBack(this.far.nearSelection());
    if (wasLong && !this.isLong) this.far.bringBack(view.dom.children);
    // What is on screen comes first.
    if (this.isLong || this.waiting.length) this.frame ||= requestAnimationFrame(this.beforePaint);
  }

  destroy(): void {
    window.removeEventListener('scroll', this.followWindow, { capture: true });
    window.removeEventListener('resize', this.followWindow);
    this.place.destroy();
    this.takeBack?.();
    clearTimeout(this.pause);
    cancelAnimationFrame(this.frame);
    this.isGone = true;
    if (this.isLong) this.far.bringBack(this.view.dom.children);
  }

  private readonly onReshaped = (): void => {
    if (!this.isLong) return;
    this.followWindow();
    this.areHeightsStale = true;
    this.takeBack = putOffLayout(this.finish);
    clearTimeout(this.pause);
    this.pause = setTimeout(() => {
      this.pause = undefined;
      this.waiting = [...this.view.dom.children];
      this.continueSoon();
    }, resizePause);
  };

  /** Every block gets its true height now. Those that are far wait to be put away as before. */
  private readonly finish = (): void => {
    if (!this.waiting.length && !this.areHeightsStale) return;
    keepingPlace(this.view, () => {
      this.layOut(this.waiting);
      if (this.areHeightsStale) this.far.bringBack(this.view.dom.children);
    });
    this.areHeightsStale = this.isGuessed = false;
    this.frame ||= requestAnimationFrame(this.beforePaint);
  };

  private readonly beforePaint = (): void => {
    this.frame = 0;
    this.followWindow();
    if (this.waiting.length) this.continueSoon();
  };

  /** Runs before the frame is painted, so that none shows an empty box. */
  private readonly followWindow = (): void => {
    if (!this.isLong) return;
    this.lastActed = performance.now();
    if (this.isGuessed && this.hasJumped()) this.finish();
    // A block may have another height by now, and leave room for more.
    while (this.far.lacks('nearWindow'))
      keepingPlace(this.view, () => this.far.bringBack(this.far.nearWindow()));
    const growth = layoutKey.getState(this.view.state)!;
    if (this.waiting.length || growth.made + this.far.returned < slack) return;
    growth.made = this.far.returned = 0;
    this.waiting = [...this.view.dom.querySelectorAll(':scope > :not([data-far])')];
    this.continueSoon();
  };

  /** What is typed into a block before its first layout would land outside of its text. */
  private layOutCaret(view: EditorView): void {
    const { $from, $to } = view.state.selection;
    for (const $end of [$from, $to]) {
      const block = $end.depth ? view.nodeDOM($end.before(1)) : null;
      if (block instanceof HTMLElement && block.classList.contains(mark)) this.layOut([block]);
    }
  }

  private continueSoon(): void {
    if (this.isSoon) return;
    this.isSoon = true;
    if (!this.isGuessed) whenIdle(this.continue, longestWait);
    else {
      const rested = this.view.composing ? 0 : performance.now() - this.lastActed;
      setTimeout(this.continue, Math.max(0, rest - rested));
    }
  }

  private readonly continue = (): void => {
    this.isSoon = false;
    if (this.isGone) return;
    // To change the page under an input method would end its work.
    if (!this.view.composing) {
      const blocks = this.waiting.splice(0, this.isGuessed ? perMeasuring : perSlice);
      keepingPlace(this.view, () => {
        this.layOut(blocks);
        if (this.areHeightsStale) this.far.bringBack(blocks);
      });
      if (this.isLong) this.far.putAway(blocks.filter(this.isTop));
    }
    if (this.waiting.length) this.continueSoon();
    else {
      this.isGuessed = false;
      if (!this.pause) this.areHeightsStale = false;
      // A selection may have let go of some that were passed over.
      this.followWindow();
    }
  };

  /**
   * To lay out a very long note takes most of the time in which it opens. Where the web view wouldn't keep the text in
   * place, what isn't on the first screens is far from the start, and measured from the top down while one reads.
   */
  private guess(blocks: readonly HTMLElement[]): HTMLElement[] {
    this.areHeightsStale = this.isGuessed = true;
    return this.far.guess(blocks.slice(most).filter(this.isTop));
  }

  /** Past blocks that weren't measured: to do it later would move the text under a finger. */
  private hasJumped(): boolean {
    const next = this.waiting.find(isFar);
    return next !== undefined && next.getBoundingClientRect().top < 0;
  }

  private readonly isTop = (block: Element): boolean =>
    block.parentNode === this.view.dom && block.matches(textBlocks);

  private layOut(blocks: readonly Element[]): void {
    unobserved(this.view, () => {
      for (const block of blocks) block.classList.remove(mark);
    });
  }
}

/**
 * A long note opens by what is on screen; the browser lays out the rest while it is idle. It doesn't go on
 * watching each block, which would cost a key more than the layout does: in a very long note we say which are far.
 */
export function layoutPlugin(): Plugin<Growth> {
  let layout: LaterLayout | undefined;
  return new Plugin<Growth>({
    key: layoutKey,
    state: {
      init: (_config, { doc }) => growthBy(doc.childCount, doc),
      apply: (tr, growth) => {
        const added = tr.doc.childCount - tr.before.childCount;
        return added > most ? growthBy(added, tr.doc) : growth;
      },
    },
    props: { onFarBlockAsked: (_view, block) => layout?.far.bringBack([block]) },
    view(view) {
      layout = new LaterLayout(view);
      return layout;
    },
  });
}
