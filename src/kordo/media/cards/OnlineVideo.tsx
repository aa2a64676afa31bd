/*
 * Renders a card for an online video: its address as a title and, once the block has come on
 * screen and its width is known, an iframe with the site's player. Two observers on the holder
 * feed the state: one marks it as seen, the other reports its width. From these and the stored
 * address getOnlineVideoInfo works out what the iframe gets. The menu is built once for the hover
 * bar and mapped again for the context menu.
 */
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { mayFrame } from '../../../common/trust/addresses';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { showContextMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { copyAddress } from '../../base/utils/copyAddress';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { VisibilityObserver } from '../../base/views/VisibilityObserver';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { CardFrame, serviceCardMenu } from './serviceCard';

const icon = defineIcon(
  'card-video',
  '<rect x="3.500" y="5.500" width="17" height="13" rx="1.5"/><path d="M10 9l5 3-5 3z"/>',
);
const usualAspect = 9 / 16;
/** Part of the address of a site whose embedded player starts unless it is told not to. */
export const videoSettings = { selfStartingSite: '' };

/** The player's address and size for a block of the given width; the stored address tells the proportions. */
export function getOnlineVideoInfo(href: string, width: number) {
  // Until the first size report the width is 0, and the empty result keeps the iframe from being
  // drawn.
  if (!width) return {};
  const query = new URLSearchParams(href.split('?').slice(1).join('?'));
  // A missing, zero or non-numeric value becomes null, and then the usual 16:9 shape applies. With
  // 640 and 360 stored and a block 320 wide, the height is 320 / 640 * 360 = 180.
  const storedWidth = Number(query.get('videowidth')) || null;
  const storedHeight = Number(query.get('videoheight')) || null;
  const height = storedWidth && storedHeight ? (width / storedWidth) * storedHeight : usualAspect * width;
  // The size parameters are the editor's own and are cut out. From
  // `?videowidth=640&videoheight=360&id=5` the first step leaves `?&id=5`, the second `?id=5`; a
  // question mark left alone at the end goes, too.
  const source = href
    .replace(/([?&])video(?:width|height)=\d+/g, (_, sign) => (sign === '?' ? '?' : ''))
    .replace('?&', '?')
    .replace(/\?$/, '')
    .replace(/^http:\/\//, 'https://');
  const { selfStartingSite } = videoSettings;
  // An empty setting has to be ruled out first, as every string includes the empty one.
  const isSelfStarting = selfStartingSite !== '' && source.includes(selfStartingSite);
  return { src: isSelfStarting ? `${source}&autoplay=0` : source, width, height };
}

/** A video of a video site, in the site's own player; it is loaded once the block has been on screen. */
export function OnlineVideo(block: NodeViewRecord) {
  const href: string = block.node.attrs.href ?? '';
  const holder = useRef<HTMLDivElement>(null);
  const [isSeen, setSeen] = useState(false);
  const [width, setWidth] = useState(0);
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const t = (key: string) => kordoL10n.t(key);
  useEffect(() => {
    const element = holder.current;
    if (!element) return;
    // Nothing here sets this back to false, so a player stays loaded when it is scrolled away.
    VisibilityObserver.observe(element, () => setSeen(true));
    const sizes = new ResizeObserver(() => setWidth(Math.round(element.clientWidth)));
    sizes.observe(element);
    return () => {
      sizes.disconnect();
      VisibilityObserver.unobserve(element);
    };
  }, []);
  const copyLink = {
    id: '2',
    tip: t('video menu copy link'),
    icon: hoverMenuIcons.link,
    eventLabel: 'copy_link',
    action: () => copyAddress(href),
  };
  const menu = () => {
    const texts = {
      copyId: '1',
      copyTip: t('file menu copy'),
      deleteId: '3',
      deleteTip: t('file menu delete'),
    };
    // Relies on serviceCardMenu putting the copy item first; the link goes second, before deletion
    // and the comment items.
    const [copy, ...others] = serviceCardMenu(block, texts);
    return [copy, copyLink, ...others];
  };
  const onContextMenu = (event: MouseEvent) => {
    // In a note that can't be edited the event goes on untouched.
    if (!editable) return;
    event.preventDefault();
    event.stopPropagation();
    const menus = menu().map(({ id = '', tip = '', action }) => ({
      id,
      text: tip,
      action: () => action?.(),
    }));
    dispatchToStore(showContextMenu({ pos: { left: event.pageX, top: event.pageY }, menus }));
  };
  // When a condition fails, `src` is missing and only the title with the address shows.
  const video = isSeen && !platform.getIsApplet() && mayFrame(href) ? getOnlineVideoInfo(href, width) : {};
  return (
    <CardFrame block={block} type="onlinevideo" innerClass="online-video" menu={menu}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the menu's items are in the bar above, too. */}
      <div className="service-card-title" onContextMenu={onContextMenu}>
        <Icon icon={icon} size={20} />
        <span>{href}</span>
      </div>
      <div ref={holder}>
        {video.src && (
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
