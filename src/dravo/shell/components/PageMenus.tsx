/*
 * Draws the menus held in the store's menu slice and gives their container the four operations it
 * works with: creating, dismissing, cleaning up and translating. The container itself never
 * touches the store.
 */
import { MenuContainer } from '../../../common/ui/menu/MenuContainer';
import { loc } from '../../base/l10n/loc';
import { cleanupMenu, dismissMenu } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';
import { showMenu } from '../../base/store/uiHelpers';
import { useStoreValue } from '../../base/store/useStoreValue';

const operations = {
  create: showMenu,
  dismiss: (id: string) => void dispatch(dismissMenu(id)),
  cleanup: (id: string) => void dispatch(cleanupMenu(id)),
  translate: (label: string) => loc.t(label),
};

export function PageMenus() {
  return <MenuContainer {...operations} menus={useStoreValue(state => state.menu.menus)} />;
}
