/*
 * Renders the icon sheet and shows or hides it by a class, so its content stays mounted while it
 * is closed. The store holds whether it is open; the close button and presses elsewhere go through
 * closeIconSelector.
 */
import { useEffect } from 'react';
import { useSelector } from 'react-redux';
import { Icon } from '../../../common/ui/icons/Icon';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { closeIconSelector } from '../commands/structure';
import { i18n } from '../i18n';
import { elementOfNode } from '../nodeElements';
import { appStore } from '../store/appStore';
import { isOpenNodeIconSelector, readonlySelector } from '../store/selectors';
import { NodeIconGroup } from './NodeIconGroup';

/** The icons on a phone: a sheet that the host opens. */
export function NodeIconSelector() {
  const isOpen = useSelector(isOpenNodeIconSelector);
  const readonly = useSelector(readonlySelector);
  const isShown = isOpen && !readonly;

  useEffect(() => {
    // The node is read at the moment of opening, so moving to another node later doesn't scroll.
    if (isOpen) elementOfNode(appStore.getState().editNodeId)?.scrollIntoView();
  }, [isOpen]);
  useEffect(() => {
    if (!isOpen) return;
    const onTouch = ({ target }: Event) => {
      // Presses on a node keep the sheet open, so another node can be chosen for the icons. So do
      // presses within the sheet's header or icon group.
      if (!(target as Element).closest('.outline__node, .outline__nodeIcon_container > *'))
        closeIconSelector();
    };
    document.addEventListener('pointerdown', onTouch);
    return () => document.removeEventListener('pointerdown', onTouch);
  }, [isOpen]);

  return (
    <section className={`outline__nodeIcon_container ${isShown ? 'show' : 'hide'}`} data-outline-chrome>
      <header>
        <button type="button" aria-label={i18n.getString('Node.close')} onClick={closeIconSelector}>
          <Icon icon={mindMapIcons.close} size={24} />
        </button>
        <h2>图标</h2>
      </header>
      <NodeIconGroup />
    </section>
  );
}
