/*
 * Shows the picture of a node and the controls for choosing, opening, resizing and deleting it.
 * `groupOf` sorts the client into a group, and nearly every gesture branches on it: some are
 * reported to the host, others are handled here or in the store. Choosing dispatches `editNode`
 * with `'image'`, which comes back as `isSelectImage` and brings up the handles or, on phones, the
 * buttons. The width comes from the node's record or from the widths kept by `imageWidths`.
 */
import { type MouseEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { localStore } from '../../../common/storage/localStore';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { ImagePreview } from '../../base/imagePreview/ImagePreview';
import { PLATFORM } from '../../base/pageConstants';
import { isDesktopClient, isMobile } from '../../base/platform';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { DEFAULT_IMAGE_WIDTH } from '../constants';
import { pullImage, resizeFlag } from '../gestures/pullImage';
import { i18n } from '../i18n';
import { deleteImage, editNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { report } from '../store/report';
import { resourcesBaseUrlListSelector } from '../store/selectors';
import { forgetImageWidth, getImageWidth, imageKey } from './imageWidths';
import { outlineIcons } from './outlineIcons';
import { useSettings } from './settings';

const { dispatch, getState } = appStore;

/** The clients differ in their gestures for an image; any other one only shows it. */
function groupOf(platform: string): 'mobile' | 'desktop' | 'zentova' | undefined {
  // Asked first, so an iPhone counts as mobile whatever platform the client names.
  if (isMobile(platform) || navigator.userAgent.includes('iPhone')) return 'mobile';
  if (isDesktopClient(platform)) return 'desktop';
  return platform === PLATFORM.ZENTOVA ? 'zentova' : undefined;
}

/** Shows the picture over the whole window once it has loaded; one that doesn't load stays as it is. */
function preview(url: string): void {
  // Without a `life` nothing listens, and no preview opens.
  const { life } = getState();
  const picture = new Image();
  // The listener is in place before `src` starts the loading. The natural size is known only once
  // the picture has loaded, and the bounds need it.
  life?.listen(picture, 'load', () => {
    const { naturalWidth, naturalHeight } = picture;
    // Always 400 wide with the height in proportion: a picture of 1200 by 900 gets 400 by 300.
    const bounds = { width: 400, height: (400 * naturalHeight) / naturalWidth };
    new ImagePreview(
      { url, filename: '', naturalWidth, naturalHeight, bounds },
      { signal: life.signal, fadesIn: true },
    );
  });
  picture.src = url;
}

/** The click is not one on the row. */
const only = (run: () => void) => (event: MouseEvent) => {
  // The picture lies inside the row's content, whose click handler would otherwise open the text.
  // Only the click is held back; the mouse press before it still reaches the row.
  event.stopPropagation();
  run();
};

/** A node's picture below its text. */
export function ItemImage({ data, isSelectImage }: { data: MindMapNode; isSelectImage: boolean }) {
  // The default lets a node without a picture through, with an empty hash and no sizes.
  const { id, relatedImage: { hash = '', url, thumb, width, height, resizeWidth, resizeHeight } = {} } = data;
  const { platform, readonly } = useSettings();
  const baseUrl = useSelector(resourcesBaseUrlListSelector).find(entry => entry.hash === hash)?.baseUrl;
  const [isPulled, setPulled] = useState(false);
  const box = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  const group = groupOf(platform);
  // The address listed for this hash wins over the node's own `url`, and the thumbnail comes last.
  // Empty strings are passed over too.
  const source = baseUrl || url || thumb;

  // Asks the host for a thumbnail when the node names neither address, and again only if one of
  // the listed values changes.
  useEffect(() => {
    if (group === 'zentova' && !url && !thumb) report('getResourceThumb', { hash, id });
  }, [group, url, thumb, hash, id]);
  // That client's copy takes what the window has selected.
  useLayoutEffect(() => {
    const image = picture.current;
    const selection = document.getSelection();
    if (!isSelectImage || group !== 'zentova' || !image) return;
    selection?.selectAllChildren(image);
    // Clears the selection only while it still ends in this picture, so one that the user has
    // since made elsewhere survives.
    return () => {
      if (selection?.focusNode === image) selection.removeAllRanges();
    };
  }, [isSelectImage, group]);

  const select = () => {
    // In this group a stored `resizeFlag` makes the click count for nothing.
    if (readonly || (group === 'zentova' && localStore.getItem(resizeFlag))) return;
    // A client without a group can't choose the picture: the click opens the node's text with the
    // focus at `'end'`.
    dispatch(editNode(id, group ? 'image' : 'end'));
  };
  // Each group opens a picture in its own way: two report it to the host, the desktop shows the
  // preview here. Without a group, or without a source, nothing happens.
  const open = () => {
    if (readonly || !source) return;
    const request = { action: 'open', href: url, hash, mime: 'image/png', reference: '', module: 'resource' };
    if (group === 'zentova') report('previewImage', { data: { hash } });
    else if (group === 'mobile') report('openLink', { data: request });
    else if (group === 'desktop') preview(url || source);
  };
  const remove = () => {
    // The width is kept by node and not by hash, so a later picture on the same node could take
    // over the old one's if it stayed.
    if (group !== 'mobile') forgetImageWidth(imageKey(id));
    // Here the host is told and the store is left alone; the other groups delete through the
    // store.
    if (group === 'zentova') report('deleteImage', { data: { hash, id } });
    else dispatch(deleteImage(id));
  };

  // A size set by resizing goes before the picture's own: `resizeWidth` 300 and `width` 800 give
  // 300. Zero counts as missing, so the next value is taken.
  const shownWidth = resizeWidth || width || getImageWidth(imageKey(id));
  const shownHeight = resizeHeight || height || DEFAULT_IMAGE_WIDTH;
  // Handles and buttons exclude each other, as one needs the mobile group and the other any but
  // that.
  const hasHandles = isSelectImage && group !== 'mobile';
  const hasButtons = isSelectImage && group === 'mobile';
  // The selected look goes away during a pull, but the handles stay, so the one being pulled isn't
  // taken out of the page.
  const look = hasButtons ? ' mobile_hover' : hasHandles && !isPulled ? ' pc_selected' : '';
  // The click runs through `only`, so pressing a button doesn't open the row's text as well.
  const button = (name: string, icon: IconSymbol, key: string, run: () => void) => (
    <button type="button" id={`image__${name}`} aria-label={i18n.getString(key)} onClick={only(run)}>
      <Icon icon={icon} size={16} />
    </button>
  );
  // The resize handle works from the pointer press, with the frame's element passed along; its
  // click is merely stopped before it reaches the row. The mobile buttons change their place by
  // width: 181 gets `neartop`, 180 still `abovetop`.
  return (
    <div
      ref={box}
      id="node__image-container"
      className={`node__img-container${look}`}
      // In a narrow row the frame is smaller, and keeps its proportions.
      style={{ width: shownWidth, aspectRatio: `${shownWidth} / ${shownHeight}` }}
    >
      {source ? (
        // biome-ignore lint/a11y/useKeyWithClickEvents: a picture is chosen by pointer; its text is what keys reach.
        // biome-ignore lint/a11y/noStaticElementInteractions: see above.
        <img
          ref={picture}
          src={source}
          alt=""
          id={`node__image-${id}`}
          className={`outline__image node__image-${id}`}
          data-hash={hash}
          data-thumbnail={thumb}
          draggable={false}
          onClick={only(select)}
          onDoubleClick={only(open)}
        />
      ) : (
        <Icon icon={mindMapIcons.image} size="100%" className="outline__image-missing" />
      )}
      {hasHandles && (
        <div data-outline-chrome>
          <button
            type="button"
            className="outline__image-handle outline__image-handle--delete"
            aria-label={i18n.getString('Node.remove')}
            onClick={only(remove)}
          >
            <Icon icon={outlineIcons.del_img} size={17} />
          </button>
          <button
            type="button"
            className="outline__image-handle outline__image-handle--resize"
            aria-hidden="true"
            tabIndex={-1}
            onPointerDown={press => pullImage(press, data, box.current!, setPulled)}
            onClick={event => event.stopPropagation()}
          >
            <Icon icon={outlineIcons.resize_img} size={17} />
          </button>
        </div>
      )}
      {hasButtons && (
        <div className={`mobileButton ${shownWidth > 180 ? 'neartop' : 'abovetop'}`} data-outline-chrome>
          {button('preview', mindMapIcons.search, 'Node.preview', open)}
          {button('select', mindMapIcons.image, 'Node.replace', () => report('editImage', id))}
          {button('delete', mindMapIcons.trash, 'Node.remove', remove)}
        </div>
      )}
    </div>
  );
}
