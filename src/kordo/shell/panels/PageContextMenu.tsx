/*
 * Turns the store's context menu state into a single menu for `MenuContainer`. Dismissal, cleanup
 * and the end of the open edit all lead to `hide`, which clears the state through the store.
 */
import { useOpenEdit } from '../../../common/note/useNote';
import { MenuContainer } from '../../../common/ui/menu/MenuContainer';
import { noteLives } from '../../base/editor/noteLives';
import { hideContextMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';

const id = 'contextMenu';
const hide = () => {
  dispatchToStore(hideContextMenu());
};
const asWritten = (text: string) => text;

/** What a block offers at a right click. Its items come with their texts. */
export function PageContextMenu() {
  const { show, pos, menus } = useStoreValue(state => state.contextMenu);
  // Called before the early return because it is a hook; while nothing is shown it gets undefined
  // instead of the note's lives.
  useOpenEdit(show ? noteLives : undefined, { close: hide });
  if (!show) return null;
  // Page coordinates become window coordinates: a `top` of 900 with the page scrolled by 600 gives
  // 300.
  const menu = {
    id,
    enabled: true,
    xPosition: pos.left - window.scrollX,
    yPosition: pos.top - window.scrollY,
    items: menus.map(({ text, action, inactive }) => ({
      type: 'item',
      label: text,
      inactive,
      action: () => action(),
    })),
  };
  // There is one menu with a fixed id, so `create` has nothing to make and both callbacks can
  // ignore the id.
  return (
    <MenuContainer
      menus={{ [id]: menu }}
      create={() => id}
      dismiss={hide}
      cleanup={hide}
      translate={asWritten}
    />
  );
}
