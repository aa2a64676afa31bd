import { type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { useSelector } from 'react-redux';
import { localStore } from '../../../common/storage/localStore';
import { Icon } from '../../../common/ui/icons/Icon';
import { ImagePreview } from '../../base/imagePreview/ImagePreview';
import { PLATFORM } from '../../base/pageConstants';
import { isDesktopClient, isMobile } from '../../base/platform';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { DEFAULT_IMAGE_WIDTH, TREE_CONTAINER_ID } from '../constants';
import { i18n } from '../i18n';
import { deleteImage, resizeImage } from '../store/actions';
import { appStore } from '../store/appStore';
import type { OutlineState } from '../store/OutlineState';
import { forgetImageWidth, imageKey, keepImageWidth, repairAngle } from './imageWidths';
import { useSettings } from './settings';

const resizeFlag = 'userResizeImage';
const report = (event: string, info?: unknown) => appStore.getState().eventManager?.dispatch(event, info);

/** Shows the picture over the whole window once it has loaded; one that doesn't load stays as it is. */
function preview(url: string, place: DOMRect): void {
  const picture = new Image();
  picture.onload = () => {
    const { naturalWidth, naturalHeight } = picture;
    const { left, top, width, height } = place;
    new ImagePreview({
      url,
      filename: '',
      naturalWidth,
      naturalHeight,
      bounds: { left, top, width, height },
    });
  };
  picture.src = url;
}

/** A node's picture below its text. */
export function ItemImage({ id, relatedImage: image = {} }: MindMapNode) {
  const { platform, readonly } = useSettings();
  const { hash = '', url, thumb, width, height, resizeWidth, resizeHeight } = image;
  const baseUrl = useSelector(
    ({ resourcesBaseUrlList }: OutlineState) =>
      resourcesBaseUrlList.find(entry => entry.hash === hash)?.baseUrl,
  );
  const [isSelected, setSelected] = useState(false);
  const box = useRef<HTMLDivElement>(null);
  const onPhone = isMobile(platform);
  const onZentova = platform === PLATFORM.ZENTOVA;
  const canEdit = !readonly && (onPhone || onZentova || isDesktopClient(platform));
  const source = baseUrl || url || thumb;

  useEffect(() => {
    if (onZentova && !url && !thumb) report('getResourceThumb', { hash, id });
  }, [onZentova, url, thumb, hash, id]);
  useEffect(() => {
    if (!isSelected) return;
    const leave = (event: Event) => !box.current?.contains(event.target as Node) && setSelected(false);
    window.addEventListener('pointerdown', leave, true);
    return () => window.removeEventListener('pointerdown', leave, true);
  }, [isSelected]);

  const select = (event: MouseEvent) => {
    event.stopPropagation();
    if (canEdit && source && !localStore.getItem(resizeFlag)) setSelected(true);
  };
  const openRequest = {
    action: 'open',
    href: url,
    hash,
    mime: 'image/png',
    reference: '',
    module: 'resource',
  };
  const open = (event: MouseEvent) => {
    event.stopPropagation();
    if (readonly || !source) return;
    if (onZentova) report('previewImage', { data: { hash } });
    else if (onPhone) report('openLink', { data: openRequest });
    else preview(source, event.currentTarget.getBoundingClientRect());
  };
  const remove = (event: MouseEvent) => {
    event.stopPropagation();
    if (!onPhone) forgetImageWidth(imageKey(id));
    if (onZentova) report('deleteImage', { data: { hash, id } });
    else appStore.dispatch(deleteImage(id));
  };

  const startResize = (event: PointerEvent<HTMLButtonElement>) => {
    event.preventDefault();
    event.stopPropagation();
    const handle = event.currentTarget;
    const frame = box.current!;
    const container = document.getElementById(TREE_CONTAINER_ID)!;
    const end = new AbortController();
    handle.setPointerCapture(event.pointerId);
    localStore.setItem(resizeFlag, 'true');
    container.style.cursor = 'grabbing';
    const natural = [width || frame.offsetWidth, height || frame.offsetHeight] as const;
    let size = { width: frame.offsetWidth, height: frame.offsetHeight };
    const onMove = ({ clientX }: { clientX: number }) => {
      size = repairAngle(clientX - frame.getBoundingClientRect().left, ...natural);
      Object.assign(frame.style, { width: `${size.width}px`, height: `${size.height}px` });
    };
    const onEnd = () => {
      end.abort();
      localStore.removeItem(resizeFlag);
      container.style.cursor = '';
      keepImageWidth(imageKey(id), size.width);
      appStore.dispatch(resizeImage({ nodeId: id, ...size }));
    };
    handle.addEventListener('pointermove', onMove, { signal: end.signal });
    handle.addEventListener('lostpointercapture', onEnd, { signal: end.signal });
  };

  const shownWidth = resizeWidth || width || DEFAULT_IMAGE_WIDTH;
  const button = (
    name: string,
    icon: typeof mindMapIcons.image,
    label: string,
    run: (event: MouseEvent) => void,
  ) => (
    <button type="button" id={`image__${name}`} aria-label={label} title={label} onClick={run}>
      <Icon icon={icon} size={16} />
    </button>
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a picture is chosen by pointer; its text is what keys reach.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <div
      ref={box}
      className={`node__img-container${isSelected ? ' outline__image--selected' : ''}`}
      style={{ width: shownWidth, height: resizeHeight || height || DEFAULT_IMAGE_WIDTH }}
      onClick={select}
      onDoubleClick={open}
    >
      {source ? (
        <img
          src={source}
          alt=""
          className={`node__image-${id}`}
          data-hash={hash}
          data-thumbnail={thumb}
          draggable={false}
        />
      ) : (
        <Icon icon={mindMapIcons.image} size="100%" className="outline__image-missing" />
      )}
      {isSelected && !onPhone && (
        <>
          <button
            type="button"
            className="outline__image-handle outline__image-handle--delete"
            aria-label={i18n.getString('Node.remove')}
            onClick={remove}
          >
            <Icon icon={mindMapIcons.close} size={13} />
          </button>
          <button
            type="button"
            className="outline__image-handle outline__image-handle--resize"
            aria-hidden="true"
            tabIndex={-1}
            onPointerDown={startResize}
          />
        </>
      )}
      {isSelected && onPhone && (
        <div className={`mobileButton ${shownWidth > 180 ? 'neartop' : 'abovetop'}`}>
          {button('preview', mindMapIcons.search, i18n.getString('Node.preview'), open)}
          {button('select', mindMapIcons.image, i18n.getString('Node.replace'), event => {
            event.stopPropagation();
            report('editImage', id);
          })}
          {button('delete', mindMapIcons.trash, i18n.getString('Node.remove'), remove)}
        </div>
      )}
    </div>
  );
}
