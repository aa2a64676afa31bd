/*
 * Draws the badge of a node's link and, under the mouse, a small card with the link's text and
 * buttons to edit or delete it. Hovering sets local state through one shared timer, and that state
 * shows the card. A click changes nothing in the store: it is reported outwards with the node's id
 * and the link. The card's buttons dispatch to the store as well as reporting or tracking what was
 * done. Phones and readonly outlines get the badge without the card.
 */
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

/**
 * In milliseconds. A pointer that comes back to the badge within this time keeps the card open.
 */
const leaveTime = 200;
/** With less room than this on the badge's right, the card opens to the left. */
const cardRoom = 200;

interface ItemLinkModalProps {
  id: string;
  link: RelatedUrl;
  /** Of a card that opens to the left: where it ends, counted from the badge's right edge. */
  right?: number;
}

function ItemLinkModal({ id, link, right }: ItemLinkModalProps) {
  const { isStandalone } = useSettings().edition;
  // The click stops here, so that handlers further up don't take it for a click on the row.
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
  // The standalone edition shows the words themselves, the other one an icon. Both carry the words
  // as label and tooltip.
  const button = (key: string, icon: IconSymbol, run: (event: MouseEvent) => void) => (
    <button type="button" aria-label={i18n.getString(key)} title={i18n.getString(key)} onClick={run}>
      {isStandalone ? i18n.getString(key) : <Icon icon={icon} size={18} />}
    </button>
  );
  // An empty title counts as none: the address is shown instead.
  const text = link.title || link.url;
  return (
    <span
      className="outline__link-card"
      style={right === undefined ? undefined : { left: 'auto', right }}
      data-outline-chrome
    >
      <span className="outline__link-text" title={text}>
        {text}
      </span>
      {button('Template.modal.edit', mindMapIcons.pencil, edit)}
      {button('Template.modal.delete', mindMapIcons.trash, remove)}
    </span>
  );
}

/** Opens a node's link, and says under the pointer where it leads. */
export function ItemLink({ id, relatedUrl: link }: MindMapNode) {
  const { platform, readonly, edition } = useSettings();
  const [isOpen, setOpen] = useState(false);
  const [right, setRight] = useState<number>();
  const area = useRef<HTMLSpanElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const onPhone = isMobile(platform);
  // This stands after all the hooks, because React needs the same hooks on each render, also when
  // a link comes or goes.
  if (!link || addressRuns(link.url)) return null;

  const toggleHoverStatus = (isEntering: boolean) => () => {
    // Measured anew each time, as scrolling or typing may have moved the badge since.
    const rect = area.current?.getBoundingClientRect();
    if (readonly || onPhone || !rect) return;
    const offsetRight = window.innerWidth - rect.right;
    const row = area.current?.parentElement?.getBoundingClientRect();
    // The standalone edition ends the card at the badge itself, the other one at the right edge of
    // the surrounding element.
    const end = row && !edition.isStandalone ? row.right : rect.right;
    // In a window 1000 wide with the badge ending at 900, 100 are left, which is under 200. If the
    // surrounding element ends at 960, right becomes 900 - 960 = -60: the card reaches 60 past the
    // badge, up to that edge. With enough room it is undefined and the stylesheet decides.
    setRight(offsetRight < cardRoom ? rect.right - end : undefined);
    // No card opens while the drag line is in the document. Leaving still goes on to the timer, so
    // an open card closes even then.
    if (isEntering && document.getElementById(DRAG_LINE_ID)) return;
    // Entering and leaving share the timer, so the later one wins. Without this, a pending close
    // would shut a card that was just entered again.
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setOpen(isEntering), isEntering ? 0 : leaveTime);
  };

  const handleItemLinkClick = (event: MouseEvent) => {
    event.stopPropagation();
    // A double click opens it once.
    if ((readonly && !onPhone) || event.detail > 1) return;
    let relatedUrl = link;
    if (onPhone) {
      // On phones the report also says where the button is. The position goes into a copy, so the
      // link in the node's record stays as it is.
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
    <span
      ref={area}
      className="outline__link"
      onMouseEnter={toggleHoverStatus(true)}
      onMouseLeave={toggleHoverStatus(false)}
    >
      <button
        type="button"
        aria-label={isOutside ? 'external link' : 'note link'}
        onClick={handleItemLinkClick}
      >
        <Icon icon={isOutside ? mindMapIcons.link : outlineIcons.note_link} size={isOutside ? 17 : 20} />
      </button>
      {isOpen && !readonly && <ItemLinkModal id={id} link={link} right={right} />}
    </span>
  );
}
