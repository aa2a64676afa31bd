/*
 * Keeps the page's open menus as records by id and renders them all through one root, created with
 * the first menu. Every change replaces the record map and renders again. A menu ends in two
 * steps: `dismiss` disables it, and `cleanup` drops its record.
 */
import { createRoot, type Root } from 'react-dom/client';
import { uniqueKey } from '../../../common/store/uniqueKey';
import { MenuContainer } from '../../../common/ui/menu/MenuContainer';
import type { MenuHost, MenuRecord } from '../../../common/ui/menu/menuTypes';
import { loc } from '../../base/l10n/loc';

let root: Root | undefined;
let menus: Record<string, MenuRecord> = {};

function set(changed: Record<string, MenuRecord>): void {
  menus = changed;
  if (!root) {
    const container = document.createElement('vq-menus');
    document.body.append(container);
    root = createRoot(container);
  }
  root.render(<MenuContainer {...host} menus={menus} />);
}

const host: Omit<MenuHost, 'menus'> = {
  create(menu) {
    const id = uniqueKey();
    set({ ...menus, [id]: { ...menu, id, enabled: true } });
    return id;
  },
  dismiss(id) {
    // The record stays, so the menu can still be drawn while it closes. An unknown id is ignored.
    if (menus[id]) set({ ...menus, [id]: { ...menus[id], enabled: false } });
  },
  cleanup(id) {
    const { [id]: _gone, ...others } = menus;
    set(others);
  },
  translate: label => loc.t(label),
};

/** Opens a menu of the page's own; it closes by itself. */
export const showMenu = host.create;
