/*
 * Draws absolutely positioned boxes over search hits in one container that is shared through the
 * document. Each call may clear the earlier boxes, adds those of its own hits, updates the
 * highlight bar and then marks one box as current. Boxes are numbered through all hits in the
 * order drawn, and the selected index refers to that number, not to a hit.
 */
import { getContainer } from '../../base/dom/tools';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { hiddenHighlightBar, showHighlightBar, updateHighlightPosition } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';

type Rect = Record<'top' | 'left' | 'width' | 'height', number>;

export interface AccentuateOptions {
  /** Of each hit the boxes that it covers. */
  boxes?: Rect[][];
  selectedBoxIndex?: number;
  scrollToSelectedBox?: boolean;
  clearFirst?: boolean;
}

const active = 'vq-find-result-active';
const sides = ['top', 'left', 'width', 'height'] as const;

/** What an earlier hit covers already is drawn once. */
function distinct(groups: Rect[][]): Rect[][] {
  // Keys join the four numbers of a box, so only boxes equal in all of them count as the same.
  const drawn = new Set<string>();
  const keyOf = (rect: Rect) => sides.map(side => rect[side]).join();
  return groups
    .map(group => {
      // The keys of a group are added after it is filtered, so equal boxes within one hit both
      // stay. A hit whose boxes were all drawn before drops out entirely, which also shifts the
      // numbers of later boxes.
      const left = group.filter(rect => !drawn.has(keyOf(rect)));
      for (const rect of left) drawn.add(keyOf(rect));
      return left;
    })
    .filter(group => group.length);
}

function createBox({ top, left, width, height }: Rect, number: number): HTMLElement {
  const box = document.createElement('div');
  box.id = `vq-find-result${number}`;
  box.className = 'vq-find-result';
  Object.assign(box.style, {
    position: 'absolute',
    top: `${top}px`,
    left: `${left}px`,
    width: `${width}px`,
    height: `${height + 1}px`,
  });
  return box;
}

/** Draws boxes over the hits of a search and shows one as the current one. */
export class Accentuate extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Accentuate', 'accentuate');
  }

  override execCommand(_: string, options: AccentuateOptions = {}): true {
    // The default covers a call without options; null needs the fallback at the end.
    const {
      boxes = [],
      selectedBoxIndex = -1,
      scrollToSelectedBox = true,
      clearFirst = false,
    } = options ?? {};
    const container = this.container();
    if (clearFirst) container.replaceChildren();
    // As wide as the page is without it: a clipped one may be wider than the window.
    container.remove();
    container.style.width = `${document.documentElement.scrollWidth}px`;
    getContainer().append(container);
    const groups = distinct(boxes);
    this.showBar(groups, clearFirst);
    // The number is read before the box is appended, so it starts at 0 in an empty container and
    // goes on from the earlier boxes when nothing was cleared.
    for (const rect of groups.flat()) container.append(createBox(rect, container.children.length));
    // With two boxes for the first hit and one for the second, index 2 picks the second hit. The
    // default of -1 matches no id, so no box becomes current.
    const selected = document.getElementById(`vq-find-result${selectedBoxIndex}`);
    if (!selected) return true;
    // Boxes kept from an earlier call may still hold the mark, and only one may have it.
    container.querySelector(`.${active}`)?.classList.remove(active);
    selected.classList.add(active);
    if (scrollToSelectedBox) selected.scrollIntoView({ block: 'start' });
    return true;
  }

  private container(): HTMLElement {
    const found = document.querySelector<HTMLElement>('.accentuate-container');
    if (found) return found;
    const container = document.createElement('div');
    container.className = 'accentuate-container';
    getContainer().append(container);
    // Tied to the life of the editor that created it, so the boxes go when that ends.
    this.editor!.life.onEnd(() => container.remove());
    return container;
  }

  private showBar(groups: Rect[][], clearFirst: boolean): void {
    if (this.editor!.config.client === 'mac') return;
    // Clearing without new hits hides the bar. Without clearing, an empty call still shows it.
    if (!groups.length && clearFirst) {
      dispatch(hiddenHighlightBar());
      return;
    }
    dispatch(showHighlightBar());
    dispatch(updateHighlightPosition(groups));
  }
}
