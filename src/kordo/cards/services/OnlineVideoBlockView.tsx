/*
 * Shows an online video as a card with its address on top and the site's player below. One effect
 * watches the holder: growWhenSeen tells when to load the player, and a ResizeObserver keeps the
 * holder's width in state. Both feed getOnlineVideoInfo, which makes the player's address and
 * height from the stored address. Until the block is seen and measured there is no address to
 * frame, and mayFrame has the last word on the iframe.
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { deployment } from '../../../common/deployment';
import { mayFrame } from '../../../common/trust/addresses';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { copyAddress } from '../../base/page/copyAddress';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { growWhenSeen } from '../../base/views/growInPlace';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { cancel, cancelRightPress, openContextMenu } from '../../base/widgets/chrome/blockMenus';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { CardFrame, copyItem, deleteItem } from './serviceCard';

const icon = defineIcon(
  'card-video',
  '<rect x="3.500" y="5.500" width="17" height="13" rx="1.5"/><path d="M10 9l5 3-5 3z"/>',
);
const usualAspect = 9 / 16;

/** The player's address and size for a block of the given width; the stored address tells the proportions. */
export function getOnlineVideoInfo(href: string, width: number) {
  // The width is 0 until the holder has been measured.
  if (!width) return {};
  // Joining the rest again keeps a later question mark in the query: "a?b=1?c" gives "b=1?c".
  const query = new URLSearchParams(href.split('?').slice(1).join('?'));
  // A missing, zero or non-numeric size becomes null, which keeps a division by zero out of the
  // height.
  const storedWidth = Number(query.get('videowidth')) || null;
  const storedHeight = Number(query.get('videoheight')) || null;
  // With a stored 640 by 360 and a width of 320 the height is 320 / 640 * 360 = 180. If either
  // size is missing, a width of 800 gives 9 / 16 * 800 = 450.
  const height = storedWidth && storedHeight ? (width / storedWidth) * storedHeight : usualAspect * width;
  // Takes out the stored sizes and then mends the marks: "?videowidth=100&id=1" becomes "?&id=1"
  // and then "?id=1", while a query of nothing but sizes shrinks to "?" and then disappears.
  const source = href
    .replace(/([?&])video(?:width|height)=\d+/g, (_, sign) => (sign === '?' ? '?' : ''))
    .replace('?&', '?')
    .replace(/\?$/, '')
    .replace(/^http:\/\//, 'https://');
  // Looks at the cleaned address, since the question mark may have gone with the sizes.
  const noStart = `${source.includes('?') ? '&' : '?'}autoplay=0`;
  return {
    src: source.includes(deployment.selfStartingVideoSite) ? source + noStart : source,
    width,
    height,
  };
}

const onlineVideoActions = (block: NodeViewProps) => [
  copyItem(block, '1'),
  {
    id: '2',
    tip: kordoL10n.t('video menu copy link'),
    icon: hoverMenuIcons.link,
    eventLabel: 'copy_link',
    action: () => copyAddress(block.node.attrs.href ?? ''),
  },
  deleteItem(block, '3'),
];

/** A video of a video site, in the site's own player; it is loaded once the block is about to come on screen. */
export function OnlineVideoBlockView(block: NodeViewProps) {
  const { node, view } = block;
  const href: string = node.attrs.href ?? '';
  const holder = useRef<HTMLDivElement>(null);
  const [inVisibleRange, setSeen] = useState(false);
  const [bodyClientWidth, setBodyClientWidth] = useState(0);
  useEffect(() => {
    const element = holder.current;
    if (!element) return;
    const endWait = growWhenSeen(view, element, () => setSeen(true));
    const sizes = new ResizeObserver(() => setBodyClientWidth(Math.round(element.clientWidth)));
    // Observing also delivers a first report, and that is where the initial width comes from.
    sizes.observe(element);
    return () => {
      sizes.disconnect();
      endWait();
    };
  }, [view]);
  const onContextMenu = (event: MouseEvent) => {
    // A read-only note keeps the browser's own menu.
    if (!view.editable) return;
    if ((event.target as Element).closest('.service-card-title'))
      openContextMenu(event, onlineVideoActions(block));
    else cancel(event);
  };
  // In an applet this stays empty, so the card keeps to its title row.
  const video = inVisibleRange && !platform.getIsApplet() ? getOnlineVideoInfo(href, bodyClientWidth) : {};
  return (
    <CardFrame
      block={block}
      innerClass="online-video"
      menu={() => [...onlineVideoActions(block), ...commentMenuItem(block)]}
      onMouseDown={cancelRightPress}
      onContextMenu={onContextMenu}
    >
      <div className="service-card-title">
        <Icon icon={icon} size={20} />
        <span>{href}</span>
      </div>
      <div ref={holder}>
        {mayFrame(video.src) && (
          <iframe
            title={href}
            src={video.src}
            width={video.width}
            height={video.height}
            allowFullScreen
            sandbox="allow-scripts allow-same-origin allow-popups allow-presentation"
          />
        )}
      </div>
    </CardFrame>
  );
}
