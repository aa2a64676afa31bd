/*
 * Connects the shared menu components to the store. Menus and popovers are read from it, and what
 * the components ask for goes back as dispatched actions, whose result is then drawn. The context
 * menu has its own state and draws itself.
 */
import { MenuContainer } from '../../../common/ui/menu/MenuContainer';
import type { MenuHost, MenuRecord } from '../../../common/ui/menu/menuTypes';
import { ElementPopover } from '../../../common/ui/popover/ElementPopover';
import { rectInWindow } from '../../base/geometry/domGeometry';
import { kordoL10n } from '../../base/l10n/localizer';
import { cleanupMenu, createMenu, dismissMenu } from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { PageContextMenu } from './PageContextMenu';

const openMenus = (state: StoreState) => state.menu.menus;
/**
 * One popover is drawn at a time: if several are enabled, the first found wins. With none,
 * `ElementPopover` stays mounted with no target and an empty list.
 */
const enabledPopover = (state: StoreState) =>
  Object.values(state.popoverMenu.popoverMenus).find(({ enabled }) => enabled);

/**
 * Hands back the result of the dispatch, unlike `dismiss` and `cleanup`, whose braces discard it.
 */
const create = (menu: Omit<MenuRecord, 'id' | 'enabled'>) => dispatchToStore(createMenu(menu));
const dismiss = (id: string) => {
  dispatchToStore(dismissMenu(id));
};
const cleanup = (id: string) => {
  dispatchToStore(cleanupMenu(id));
};
/**
 * Labels in these menus are keys for the localizer, whereas `PageContextMenu` passes its texts
 * through unchanged.
 */
const translate: MenuHost['translate'] = (label, replacements) => kordoL10n.t(label, replacements);

/** The menus that code opens through the store: those at a point, and the one above a block. */
export function PageMenus() {
  const menus = useStoreValue(openMenus);
  const popover = useStoreValue(enabledPopover);
  return (
    <>
      <MenuContainer
        menus={menus}
        create={create}
        dismiss={dismiss}
        cleanup={cleanup}
        translate={translate}
      />
      <PageContextMenu />
      <ElementPopover target={popover?.targetElement} actions={popover?.items ?? []} rectOf={rectInWindow} />
    </>
  );
}
