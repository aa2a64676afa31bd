/*
 * Shows a node's related image in a `foreignObject` inside the node. The element and its listeners
 * come from a maker handed to `view.part`; size, place and address are set on every update. An
 * address is looked up in several places, and on one platform a missing one leads to a grey
 * default picture and a request to the host for the thumbnail.
 */
import type { RelatedImage } from '../../base/tree/treeRecord';
import { setAttributes, svgAddress, svgElement } from '../../base/ui/svgElement';
import { isFilled } from '../badges';
import { getImageBoundingRect, sizeOf } from '../layout/measureNode';
import { boxWidth } from '../layout/nodeBox';
import type { TreeLayout } from '../TreeLayout';
import type { NodeView } from './NodeView';
import { isVertical } from './updateNodeContent';

export interface ImageGestures {
  imageClick(view: NodeView, event: Event): void;
  imageDoubleClick(view: NodeView, event: Event): void;
}

const defaultPicture = svgAddress(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 40"><rect width="60" height="40" fill="#e9e9ec"/><path d="M14 30l10-12 7 8 5-5 10 9z" fill="#b9b9c0"/><circle cx="41" cy="13" r="4" fill="#b9b9c0"/></svg>',
);

/**
 * The first address found wins: the layout's list by hash, then the image's own `baseUrl`, then
 * its `url` or `thumb`. Only the last of these has its type escaped.
 */
function addressOf(image: RelatedImage, layout: TreeLayout): string {
  const listed = layout.resourceBaseUrlList.find(({ hash }) => hash === image.hash)?.baseUrl;
  const own = image.url || image.thumb || '';
  // In a host's address the type's "+" would be read as a blank; a data address needs it as it is.
  const typed = own.startsWith('data:') ? own : own.replace('image/svg+xml', 'image%2Fsvg%2Bxml');
  return listed || image.baseUrl || typed;
}

export function updateNodeImage(view: NodeView, layout: TreeLayout, gestures: ImageGestures): void {
  const { relatedImage: image, id } = view.node.data;
  const container = view.part(
    'image',
    image && isFilled(image)
      ? () => {
          const made = svgElement('foreignObject', {
            id: 'node__image-container',
            class: `node__image-container${layout.onPhone ? '' : ' pc-hover'}`,
          });
          const wrap = document.createElement('div');
          wrap.className = 'node__image-wrap';
          const picture = document.createElement('img');
          // Stops the browser's own image drag, which would take the pointer away from the map.
          picture.draggable = false;
          picture.addEventListener('error', () => {
            // Without this check a default picture that failed to load would set itself again and
            // raise the error without end.
            if (picture.src !== defaultPicture) picture.src = defaultPicture;
          });
          wrap.append(picture);
          made.append(wrap);
          made.addEventListener('click', event => gestures.imageClick(view, event));
          made.addEventListener('dblclick', event => gestures.imageDoubleClick(view, event));
          return made;
        }
      : undefined,
  );
  if (!container || !image) return;
  const { width, height } = getImageBoundingRect(image);
  const picture = container.querySelector('img')!;
  // The image starts 12 below the box's top edge. Beside the parent, y counts from the box's
  // middle: a box 200 by 120 with an image 100 wide gives x 52 and y -48. In a vertical layout the
  // origin is the top centre, so x is -50 and y 12.
  setAttributes(container, {
    width,
    height,
    x: isVertical(layout) ? -width / 2 : (boxWidth(view.node) - width) / 2 + 2,
    y: isVertical(layout) ? 12 : 12 - sizeOf(view.node.data).height / 2,
  });
  const address = addressOf(image, layout);
  const isKnown = Boolean(address);
  // On other platforms an image without an address gets no source and keeps the ordinary class.
  setAttributes(picture, {
    width,
    height,
    alt: '',
    class: isKnown || layout.platform !== 'zentova' ? 'node__image' : 'node__image-default',
    'data-hash': image.hash ?? '',
    'data-thumbnail': image.thumb,
    src: address || (layout.platform === 'zentova' ? defaultPicture : undefined),
  });
  picture.style.cssText = 'display:block;object-fit:contain;border-radius:4px';
  // Asks by hash, and passes the node's id along. The timer belongs to `layout.life`, and each
  // update that still finds no address starts one.
  if (!isKnown && layout.platform === 'zentova')
    layout.life.setTimeout(() => layout.dispatch('getResourceThumb', { hash: image.hash, id }), 200);
}
