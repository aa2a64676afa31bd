import type { Untie } from '../../common/note/NoteLife';
import { markWord, searchText } from '../base/search/markWords';
import { searchSoon } from '../base/search/searchSoon';
import { element } from '../base/ui/element';
import type { TreeLayout } from './TreeLayout';
import '../base/search/search.css';

/** Takes the marks from around their letters. What the pointer is pressing stays on the page, and gets its click. */
export function removeMarks(drawing: Element): void {
  for (const mark of drawing.querySelectorAll('.highlight')) {
    const parent = mark.parentElement;
    mark.replaceWith(...mark.childNodes);
    parent?.normalize();
  }
  for (const text of drawing.querySelectorAll<HTMLElement>('.node__content-text')) text.style.minWidth = '';
}

/** What a mark's frame takes of its line, and a little to spare. */
const markWidth = 6;

/** One map's search. The map can't be edited while the marks show. */
export class SearchHighlight {
  isShown = false;
  private bar?: HTMLElement;
  private cancelWaiting?: Untie;
  private unlock?: Untie;

  constructor(private readonly layout: TreeLayout) {
    layout.life.onEnd(() => {
      this.bar?.remove();
      this.unlock?.();
    });
  }

  find(words: readonly string[]): void {
    this.cancelWaiting?.();
    this.cancelWaiting = searchSoon(this.layout.life, () => {
      this.clearHighlight();
      return words.some(searchText) ? () => this.highlight(words) : undefined;
    });
  }

  private highlight(words: readonly string[]): void {
    const { layout } = this;
    this.unlock = layout.note.access.lock();
    layout.renderer.flush();
    for (const text of layout.groupContainer.querySelectorAll('.node__content-text'))
      for (const word of words) markWord(text, word);
    window.scrollTo(0, 0);
    this.isShown = true;
    this.setNodeContentTextWidth();
    this.createHighlighBar();
  }

  /** So that a marked text breaks where it did. Every box has room for one mark. */
  setNodeContentTextWidth(): void {
    if (!this.isShown) return;
    for (const text of this.layout.groupContainer.querySelectorAll<HTMLElement>('.node__content-text')) {
      const { length } = text.querySelectorAll('.highlight');
      if (length > 1) text.style.minWidth = `${Number.parseFloat(text.style.width) + markWidth * length}px`;
    }
  }

  /** Shows at the window's edge where in the map the marks are. */
  private createHighlighBar(): void {
    const { groupContainer, treeContainer } = this.layout;
    const canvas = treeContainer.getBoundingClientRect();
    const { clientHeight } = document.documentElement;
    const positionsMap = new Map<number, number>();
    for (const mark of groupContainer.querySelectorAll('.highlight')) {
      const place = Math.round(
        ((mark.getBoundingClientRect().top - canvas.top) / canvas.height) * clientHeight,
      );
      positionsMap.set(place, (positionsMap.get(place) ?? 0) + 1);
    }
    if (positionsMap.size > 0) this.createHighlightBarDom(positionsMap);
  }

  private createHighlightBarDom(positionsMap: ReadonlyMap<number, number>): void {
    this.bar = element('div', { id: 'highlightbar', class: `highlightbar ${this.layout.treeThemeName}` });
    for (const [top, count] of positionsMap) {
      const item = element('div', { class: 'item' });
      item.style.cssText = `top:${top}px;background:${count > 1 ? '#EC7C10' : '#FBB50C'}`;
      this.bar.append(item);
    }
    document.body.append(this.bar);
  }

  changeClassByTheme(isDark: boolean): void {
    this.bar?.setAttribute('class', `highlightbar ${isDark ? 'dark' : 'light'}`);
  }

  clearHighlight(): void {
    if (!this.isShown) return;
    this.isShown = false;
    this.bar?.remove();
    removeMarks(this.layout.groupContainer);
    this.unlock?.();
  }

  /** Also forgets a search that is still to come. */
  end(): void {
    this.cancelWaiting?.();
    this.clearHighlight();
  }
}
