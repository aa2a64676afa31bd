/*
 * Passes its own props on as the host and draws every record, including dismissed ones that
 * haven't been cleaned up yet.
 */
import { ContextMenu } from './ContextMenu';
import { type MenuHost, MenuHostContext } from './menuTypes';

/** Draws a program's open menus. */
export function MenuContainer(host: MenuHost) {
  return (
    <MenuHostContext value={host}>
      <div className="menucontainer">
        {Object.values(host.menus).map(menu => (
          <ContextMenu key={menu.id} menu={menu} />
        ))}
      </div>
    </MenuHostContext>
  );
}
