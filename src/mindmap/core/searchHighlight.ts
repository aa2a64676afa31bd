import { markWord } from '../base/search/markWords';
import { element, removeById } from '../base/ui/element';
import type { TreeLayout } from './TreeLayout';
import '../base/search/search.css';

const barId = 'highlightbar';
let searched: TreeLayout | undefined;
/** A map that was read-only before the search stays so. */
let wasReadonly = false;

/** Marks the words in the node texts. The map can't be edited while the marks show. */
export function highlight(layout: TreeLayout, words: readonly string[]): void {
  if (!searched) wasReadonly = layout.configs.readonly;
  searched = layout;
  for (const text of layout.groupContainer.querySelectorAll('.node__content-text'))
    for (const word of words) markWord(text, word);
  const first = layout.groupContainer.querySelector('.highlight')?.getBoundingClientRect();
  if (first) {
    const { clientWidth, clientHeight } = document.documentElement;
    window.scrollBy(first.left - clientWidth / 2, first.top - clientHeight / 2);
  }
  showBar(layout);
  layout.changeReadonlyStatus(true);
}

/** Shows at the window's edge where in the map the marks are. */
function showBar(layout: TreeLayout): void {
  removeById(barId);
  const marks = [...layout.groupContainer.querySelectorAll('.highlight')].map(mark =>
    mark.getBoundingClientRect(),
  );
  if (marks.length === 0) return;
  const canvas = layout.treeContainer.getBoundingClientRect();
  const { clientHeight } = document.documentElement;
  const counts = new Map<number, number>();
  for (const { top } of marks) {
    const place = Math.round(((top - canvas.top) / canvas.height) * clientHeight);
    counts.set(place, (counts.get(place) ?? 0) + 1);
  }
  const bar = element('div', { id: barId, class: `highlightbar ${layout.treeThemeName}` });
  for (const [top, count] of counts) {
    const item = element('div', { class: 'item' });
    item.style.cssText = `top:${top}px;background:${count > 1 ? '#EC7C10' : '#FBB50C'}`;
    bar.append(item);
  }
  document.body.append(bar);
}

export const isHighlighted = (): boolean => searched !== undefined;

/** Draws the texts without the marks, and lets the map be edited again. */
export function clearHighlight(): void {
  const layout = searched;
  if (!layout) return;
  searched = undefined;
  removeById(barId);
  layout.changeReadonlyStatus(wasReadonly);
  layout.renderer.forgetTexts();
  layout.update({ isContentChange: false });
}
