import { type MouseEvent, useRef, useState } from 'react';
import { addressRuns } from '../../../common/trust/addresses';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { isMobile } from '../../base/platform';
import type { MindMapNode, RelatedUrl } from '../../base/tree/treeRecord';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { DRAG_LINE_ID } from '../constants';
import { i18n } from '../i18n';
import { deleteLink, editNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { report, track } from '../store/report';
import { outlineIcons } from './outlineIcons';
import { useSettings } from './settings';

const leaveTime = 200;

function LinkCard({ id, link, isAtEnd }: { id: string; link: RelatedUrl; isAtEnd: boolean }) {
  const { isStandalone } = useSettings().edition;
  const edit = (event: MouseEvent) => {
    event.stopPropagation();
    appStore.dispatch(editNode(id));
    report('editRelatedUrl', id);
    track('insert_link', 'edit');
  };
  const remove = (event: MouseEvent) => {
    event.stopPropagation();
    track('insert_link', 'delete');
    appStore.dispatch(deleteLink(id));
  };
  const button = (key: string, icon: IconSymbol, run: (event: MouseEvent) => void) => (
    <button type="button" aria-label={i18n.getString(key)} title={i18n.getString(key)} onClick={run}>
      {isStandalone ? i18n.getString(key) : <Icon icon={icon} size={18} />}
    </button>
  );
  const text = link.title || link.url;
  return (
    <span className={`outline__link-card${isAtEnd ? ' outline__link-card--end' : ''}`} data-outline-chrome>
      <span className="outline__link-text" title={text}>
        {text}
      </span>
      {button('Template.modal.edit', outlineIcons.editLink, edit)}
      {button('Template.modal.delete', outlineIcons.unlink, remove)}
    </span>
  );
}

/** Opens a node's link, and says under the pointer where it leads. */
export function ItemLink({ id, relatedUrl: link }: MindMapNode) {
  const { platform, readonly } = useSettings();
  const [isOpen, setOpen] = useState(false);
  const [isAtEnd, setAtEnd] = useState(false);
  const area = useRef<HTMLSpanElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const onPhone = isMobile(platform);
  if (!link || addressRuns(link.url)) return null;

  const hover = (isEntering: boolean) => () => {
    const rect = area.current?.getBoundingClientRect();
    if (readonly || onPhone || !rect) return;
    setAtEnd(window.innerWidth - rect.right < 200);
    if (isEntering && document.getElementById(DRAG_LINE_ID)) return;
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setOpen(isEntering), isEntering ? 0 : leaveTime);
  };

  const open = (event: MouseEvent) => {
    event.stopPropagation();
    if (readonly && !onPhone) return;
    let relatedUrl = link;
    if (onPhone) {
      const { x, y, width, height } = event.currentTarget.getBoundingClientRect();
      relatedUrl = { ...link, pos: { x, y, width, height } };
      track(link.type === 'note' ? 'click_note_link' : 'click_external_link', 'mode_outline');
    }
    report('linkClicked', { data: { id, relatedUrl } });
    report('nodeClicked', { id });
  };

  const isOutside = link.type === 'link';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the card is an addition to the button.
    <span ref={area} className="outline__link" onMouseEnter={hover(true)} onMouseLeave={hover(false)}>
      <button type="button" aria-label={isOutside ? 'external link' : 'note link'} onClick={open}>
        <Icon icon={isOutside ? mindMapIcons.link : outlineIcons.note} size={18} />
      </button>
      {isOpen && !readonly && <LinkCard id={id} link={link} isAtEnd={isAtEnd} />}
    </span>
  );
}
