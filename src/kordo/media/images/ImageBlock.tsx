import {
  type CSSProperties,
  type MouseEvent,
  type SyntheticEvent,
  useEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import { useOpenEdit } from '../../../common/note/useNote';
import { Icon } from '../../../common/ui/icons/Icon';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { noteLives } from '../../base/editor/noteLives';
import { useCanWrite } from '../../base/editor/useCanWrite';
import { rectInWindow } from '../../base/geometry/domGeometry';
import { NOTE_WIDTH_CHANGE, noteWidthEmitter } from '../../base/geometry/noteLayout';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { requestFullsizeOpen } from '../../base/resources/fullsizePreview';
import { EMPTY_IMAGE_URL } from '../../base/resources/resourceUrls';
import { hideImageLinkMenu, updateImageLinkMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { isInSmartTable, isInTable } from '../../base/tables/tableFinders';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { growInPlace } from '../../base/views/growInPlace';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../base/widgets/chrome/BlockHandles';
import { openContextMenu } from '../../base/widgets/chrome/blockMenus';
import { HoverMenu } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { ResourcePlaceholder } from '../resources/ResourcePlaceholder';
import { resourceIcons } from '../resources/resourceIcons';
import { STATE } from '../resources/resourceState';
import { UploadStatus } from '../resources/UploadStatus';
import { useTryAgain } from '../resources/useTryAgain';
import { type LazyVisibility, withLazyVisibility } from '../resources/withLazyVisibility';
import { imageExtras } from './imageMarks';
import { handleLinkChanged, imageContextMenu, imageMenu } from './imageMenu';
import { type Corner, heightAttribute, type PictureSize, pictureWidths } from './imageSize';
import { useCornerResize } from './useCornerResize';

const corners: Corner[] = ['top left', 'top right', 'bottom left', 'bottom right'];

/** Keeps the hover look for a moment: the way to the menu leads over the picture's edge. */
function useLingeringHover() {
  const [isHovered, setHovered] = useState(false);
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(leaving.current), []);
  return {
    isHovered,
    onMouseEnter() {
      clearTimeout(leaving.current);
      setHovered(true);
    },
    onMouseLeave() {
      leaving.current = setTimeout(() => setHovered(false), 500);
    },
  };
}

/** The menu for the picture's link hangs below its button, and goes when the pointer has left both. */
function useLinkMenu(block: NodeViewProps) {
  const [position, setPosition] = useState<{ left: number; top: number }>();
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { reference, marks } = block.node.attrs;
  const { link = '' } = imageExtras(marks);
  const stay = () => clearTimeout(hiding.current);
  const hideSoon = () => {
    stay();
    // While somebody writes an address it stays, wherever the pointer goes.
    hiding.current = setTimeout(() => {
      if (!document.activeElement?.closest('.image-link-menu')) setPosition(undefined);
    }, 400);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the callbacks look the picture up when they run.
  useEffect(() => {
    if (!position) return;
    const onLinkChange = (changed: string, isWriting?: boolean) =>
      handleLinkChanged(block, changed, isWriting);
    dispatchToStore(
      updateImageLinkMenu({
        link,
        reference,
        position,
        onLinkChange,
        onMouseEnter: stay,
        onMouseLeave: hideSoon,
      }),
    );
    return () => {
      // Another picture may have taken the menu over.
      if (editorStore.getState().imageLinkMenu.position === position) dispatchToStore(hideImageLinkMenu());
    };
  }, [position, link, reference]);
  useEffect(() => () => clearTimeout(hiding.current), []);
  useOpenEdit(position && noteLives, { close: () => setPosition(undefined) });
  const show = ({ currentTarget }: SyntheticEvent) => {
    stay();
    const box = rectInWindow(currentTarget.closest('div, span') ?? currentTarget);
    setPosition({ left: box.left + box.width / 2 + window.scrollX, top: box.bottom + window.scrollY + 7 });
  };
  /** A small picture's popover tells no more than the press, which can be near the window's edge. */
  const write = (_?: undefined, at?: { x: number; y: number }) => {
    stay();
    if (at && !position)
      setPosition({ left: Math.max(at.x, 140) + window.scrollX, top: at.y + window.scrollY + 16 });
    dispatchToStore(updateImageLinkMenu({ isPressed: true }));
  };
  const item = {
    id: 'link',
    icon: hoverMenuIcons.link,
    action: write,
    className: link ? 'vq-media-image-active-menu-item' : undefined,
    props: {
      'aria-label': kordoL10n.t('Link'),
      onMouseEnter: show,
      onPointerDown: show,
      onFocus: show,
      onMouseLeave: hideSoon,
    },
  };
  return { isShown: position !== undefined, item };
}

function addressOf({ node, view }: NodeViewProps): string | undefined {
  const { url, src, hash } = node.attrs;
  const isHistory = editorConfig.getConfig().mode === 'history' && !view.editable;
  if (isHistory && node.type.name === 'image' && hash) return `resourceid://history/${hash}`;
  return url === EMPTY_IMAGE_URL ? undefined : url || src || undefined;
}

/** Asks the host to look for the searched words again: the picture has moved the text. */
const tellSearch = () => {
  if (platform.getIsIos()) noteLives.current.setTimeout(() => HostNotifier.send('refind'));
};

function ImageNodeView(block: NodeViewProps) {
  const { node, view, getPos, selected, decorations, dom } = block;
  const { width, height, state, hash, reference, marks, type, uploadstate } = node.attrs;
  const [size, setSize] = useState<PictureSize>();
  /** Of the row that stood for the picture until the host had it; in a table's narrow column that wraps. */
  const [rowHeight] = useState(
    () => dom.querySelector<HTMLElement>('.resource-placeholder')?.offsetHeight ?? 50,
  );
  const address = addressOf(block);
  /** The address at which nothing could be fetched. */
  const [failed, setFailed] = useState<string>();
  useTryAgain(uploadstate, () => setFailed(undefined));
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const [box, setBox] = useState<HTMLDivElement | null>(null);
  const frame = useRef<HTMLDivElement>(null);
  const editable = useCanWrite();
  const hover = useLingeringHover();
  const linkMenu = useLinkMenu(block);
  const resize = useCornerResize(block, size, frame);
  const [place] = useState(() => {
    const $pos = view.state.doc.resolve(getPos() ?? 0);
    return { isInTable: isInTable($pos), isInSmartTable: isInSmartTable($pos) };
  });
  useEffect(() => {
    if (!size) return;
    noteWidthEmitter.on(NOTE_WIDTH_CHANGE, redraw);
    return () => noteWidthEmitter.off(NOTE_WIDTH_CHANGE, redraw);
  }, [size]);

  const isMobile = platform.getIsMobile();
  const isBroken = !address || failed === address;
  const noteWidth = view.someProp('getNoteWidth')?.call(view as never).noteWidth ?? view.dom.clientWidth;
  const widths = pictureWidths(width, size, { ...place, noteWidth });
  const { align = 'left' } = imageExtras(marks);
  const isActive = editable && !isMobile && (hover.isHovered || resize.resizeFrameStyle !== null);
  const pos = getPos();

  const onContextMenu = (event: MouseEvent) => {
    if (platform.getIsWin() && editable && node.type.name === 'image')
      openContextMenu(event, imageContextMenu(block));
  };
  const classes = [
    'kordo-block-inner vq-media-resource vq-media-image',
    selected && (isMobile ? 'selected' : 'focus'),
    isActive && 'hovering',
    decorations.some(({ spec }) => spec.findBlock || spec.deepFindBlock) && 'resource-found',
  ];
  const boxStyle: CSSProperties = {
    width: isBroken ? 'auto' : widths.box,
    // With the row's margins: else the text below would jump up.
    minHeight: size || isBroken ? undefined : rowHeight + 8,
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what the pointer brings up here, the keyboard reaches by selecting the block.
    <div
      ref={setBox}
      className={classes.filter(Boolean).join(' ')}
      style={boxStyle}
      data-reference={reference}
      data-src={address}
      data-resource-hash={hash}
      data-popover-update={align}
      onContextMenu={onContextMenu}
      onMouseEnter={hover.onMouseEnter}
      onMouseLeave={hover.onMouseLeave}
    >
      {editable && !isMobile && (isActive || selected || linkMenu.isShown) && pos !== undefined && (
        <>
          <div className="block-hover-button-warp">
            <BlockHandles view={view} getPos={getPos} node={node} />
          </div>
          <HoverMenu
            menus={imageMenu(block, linkMenu.item)}
            pos={view.state.doc.resolve(pos)}
            el={box}
            selected={selected}
            parentWidth={typeof widths.box === 'number' ? widths.box : undefined}
            minWidth={node.type.name === 'image' ? 310 : 160}
            className={linkMenu.isShown ? 'vq-media-image-hover-menu__visible' : ''}
          />
        </>
      )}
      <UploadStatus node={node} />
      <BlockBorder node={node} selected={selected} style={{ borderRadius: 0 }} />
      {isBroken ? (
        <div className="vq-media-image__broken" role="img" aria-label={node.attrs.alt ?? ''}>
          <Icon icon={resourceIcons.image} size={40} />
        </div>
      ) : (
        <img
          className={`vq-media-image__image${state === STATE.LOADING ? ' vq-media-image__image--loading' : ''}`}
          src={address}
          alt={node.attrs.alt ?? ''}
          width={width ?? undefined}
          height={heightAttribute(height)}
          style={{ width: widths.picture, display: size ? 'block' : 'none' }}
          draggable={false}
          data-reference={reference}
          data-url={address}
          data-hash={hash}
          data-type={type}
          data-popover-update={size ? 'loaded=true' : undefined}
          onLoad={({ currentTarget: picture }) => {
            const naturalWidth = picture.naturalWidth || picture.width || 1;
            const naturalHeight = picture.naturalHeight || picture.height || 1;
            growInPlace(view, () => setSize({ naturalWidth, naturalHeight }));
            tellSearch();
          }}
          onError={() => {
            setFailed(address);
            tellSearch();
          }}
        />
      )}
      {selected && editorConfig.getConfig().images.preview && !isBroken && (
        <button
          type="button"
          className="vq-media-image__preview-button"
          aria-label={kordoL10n.t('Full-Screen Preview')}
          onClick={() => requestFullsizeOpen(view, view.state.doc.resolve(getPos() ?? 0))}
        >
          <Icon icon={resourceIcons.fullSize} size={18} />
        </button>
      )}
      <div className="vq-media-image__awareness-wrapper">
        <NodeAwareness decorations={decorations} />
      </div>
      {!isMobile && size && !isBroken && (
        <div
          ref={frame}
          className="vq-media-image__size-frame"
          style={{
            ...resize.resizeFrameStyle,
            aspectRatio: `${size.naturalWidth / size.naturalHeight} auto`,
          }}
        >
          {editable &&
            !place.isInSmartTable &&
            corners.map(corner => (
              // biome-ignore lint/a11y/noStaticElementInteractions: a handle is for the pointer.
              <div
                key={corner}
                className={`vq-media-image__size-handle ${corner}`}
                {...{ 'stop-event': 'true' }}
                onPointerDown={event => resize.start(event, corner)}
                onDoubleClick={resize.reset}
              />
            ))}
        </div>
      )}
    </div>
  );
}

/** A picture of the note, or what stands for it until the host has its data. */
export const ImageBlock = withLazyVisibility(function ImageBlock(block: NodeViewProps & LazyVisibility) {
  const { node, lazyRef, lazyVisible, decorations } = block;
  const { attrs } = node;
  const { align } = imageExtras(attrs.marks);
  const isReady = node.type.name === 'img' || (attrs.metaexist === true && attrs.state === STATE.LOADED);
  const content = isReady ? (
    <ImageNodeView {...block} />
  ) : (
    <>
      <NodeAwareness decorations={decorations} />
      <ResourcePlaceholder {...block} logo={resourceIcons.image} />
    </>
  );
  return (
    <div ref={lazyRef} className={align ? `image-warp ${align}` : 'image-warp'}>
      {lazyVisible || platform.getIsPcClient() ? content : <div style={{ height: 37 }} />}
    </div>
  );
});
