/*
 * Draws a map card: a title row and, below it, the map page in an iframe. The lower part is an
 * empty box until VisibilityObserver reports the title row. Then it becomes the iframe if the
 * browser is online and mayFrame accepts the address, or else a notice about the network. In an
 * applet only the title row is drawn. A click on the mask button goes to openCardLink with the
 * same address that is framed.
 */
import { useEffect, useRef, useState } from 'react';
import { mayFrame } from '../../../common/trust/addresses';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { mapTitle } from '../../base/text/mapTitle';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';
import { CardFrame, serviceCardMenu } from './serviceCard';
import { openCardLink } from './serviceCardPlugin';

const icons = {
  place: defineIcon(
    'card-place',
    '<path d="M12 21c-4.500-5-6.500-8-6.500-11a6.500 6.500 0 0113 0c0 3-2 6-6.500 11z"/><circle cx="12" cy="10" r="2"/>',
  ),
  route: defineIcon(
    'card-route',
    '<circle cx="6.500" cy="18" r="2"/><circle cx="17.500" cy="6" r="2"/><path d="M8.500 18H16a3 3 0 000-6H8a3 3 0 010-6h7.500"/>',
  ),
};

/** A place or a route, as the map service's own page; it is loaded once the card has been on screen. */
export function MapCard(block: NodeViewProps) {
  const { mapType, baiduLink, href } = block.node.attrs;
  // Goes from false to true and never back, so a map that has been loaded stays when the card is
  // scrolled away.
  const [inVisibleRange, setSeen] = useState(false);
  const body = useRef<HTMLDivElement>(null);
  // The link made for the map comes first, and href stands in for a card that has none.
  const address = baiduLink || href;
  const t = (key: string) => kordoL10n.t(key);
  useEffect(() => {
    const element = body.current;
    if (!element) return;
    // The title row is watched because it is drawn in each state, while the map box is replaced,
    // or absent in an applet.
    VisibilityObserver.observe(element, () => setSeen(true));
    return () => VisibilityObserver.unobserve(element);
  }, []);
  const title = mapTitle(block.node.attrs);
  return (
    <CardFrame block={block} menu={() => serviceCardMenu(block, 'baidumap-copy', 'baidumap-delete')}>
      <div ref={body} className="service-card-title">
        <Icon icon={icons.place} size={20} />
        {mapType === 'dir' && <Icon icon={icons.route} size={20} />}
        <span>{title}</span>
      </div>
      {platform.getIsApplet() ? null : !inVisibleRange ? (
        <div className="map-frame" />
      ) : navigator.onLine && mayFrame(address) ? (
        <div className="map-frame">
          <button
            type="button"
            className="map-mask"
            aria-label={title}
            onClick={() => openCardLink(address)}
          />
          <iframe
            id="baidumap"
            title={title}
            width="100%"
            height="420"
            src={address}
            sandbox="allow-scripts allow-same-origin"
          />
        </div>
      ) : (
        <div className="map-frame map-offline">
          <Icon icon={icons.place} size={32} />
          {t('Map.invalidNetwork')}
        </div>
      )}
    </CardFrame>
  );
}
