/*
 * Builds the rows of a small menu as buttons and draws their icons from symbols shared in the
 * page. The caller puts the rows in place.
 */
import { defineIcon, provideSymbol } from '../../../common/ui/icons/iconSprite';

export interface IconMenuItem {
  icon?: 'edit';
  label: string;
  onClick: () => void;
}

const icons = {
  edit: defineIcon(
    'icon-edit-in-box',
    '<path d="M11 5H7a2 2 0 00-2 2v10a2 2 0 002 2h10a2 2 0 002-2v-4"/><path d="M10 14l.7-3L17.500 4.200a1.600 1.600 0 012.300 2.300L13 13.300z"/>',
  ),
};

function iconCell(key: IconMenuItem['icon']): HTMLElement {
  const cell = document.createElement('span');
  cell.style.cssText =
    'display:inline-block;width:16px;height:16px;margin-inline-end:4px;vertical-align:-3px';
  // Without an icon the cell stays empty but keeps its width, so the labels line up.
  if (key) {
    const { id, viewBox } = icons[key];
    // The drawing only refers to the symbol by its id, which therefore has to be in the page.
    provideSymbol(id);
    cell.innerHTML = `<svg viewBox="${viewBox}" width="16" height="16" aria-hidden="true"><use href="#${id}"/></svg>`;
  }
  return cell;
}

/** A row for each item: its icon, then its label. */
export function IconMenu({ items }: { items: readonly IconMenuItem[] }): HTMLElement[] {
  return items.map(({ icon, label, onClick }) => {
    const row = document.createElement('button');
    // A plain button doesn't submit a form around it.
    row.type = 'button';
    row.append(iconCell(icon), label);
    row.addEventListener('click', onClick);
    return row;
  });
}
