/*
 * Builds the two toolbars for a node's picture from the rectangle it has on the screen, and hands
 * their actions to the host or to layout.changes. The phone's toolbar stands above the picture and
 * comes with a closer for the caller to keep. The desktop's frame lies over the picture and
 * resizes it by dragging: the frame follows the pointer, and the node is changed once, at the end.
 */
import { localStore } from '../../../common/storage/localStore';
import { sourceRuns } from '../../../common/trust/addresses';
import { repairAngle } from '../../base/tree/repairAngle';
import { element, iconButton } from '../../base/ui/element';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { i18n } from '../i18n';
import { getImageBoundingRect } from '../layout/measureNode';
import type { NodeView } from '../render/NodeView';
import type { TreeLayout } from '../TreeLayout';

const imageOf = (view: NodeView) => view.group.querySelector<SVGElement>('.node__image-container');

/** On phones: to show, replace and remove the picture that was tapped. Answers with how to close it. */
export function showMobileImageToolbar(layout: TreeLayout, view: NodeView): (() => void) | undefined {
  const picture = imageOf(view)?.querySelector('img');
  const { relatedImage, id } = view.node.data;
  if (!picture || !relatedImage) return;
  const rect = picture.getBoundingClientRect();
  const { url, hash } = relatedImage;
  // An address that sourceRuns picks out goes to the host as an empty one; the hash goes along in
  // both cases.
  const href = sourceRuns(url) ? '' : url;
  const toolbar = element(
    'div',
    { id: 'mobile__preview-container', 'data-id': id, class: 'mindmap__image-tools' },
    iconButton(mindMapIcons.search, i18n.getString('Node.preview'), { id: 'mindmap__image-preview' }, () =>
      layout.dispatch('openLink', {
        data: { action: 'open', href, hash, mime: 'image/png', module: 'resource', reference: '' },
      }),
    ),
    iconButton(mindMapIcons.image, i18n.getString('Node.replace'), { id: 'mindmap__image-select' }, () =>
      layout.dispatch('editImage', id),
    ),
    iconButton(mindMapIcons.trash, i18n.getString('Node.remove'), { id: 'mindmap__image-delete' }, () => {
      close();
      layout.changes.handleNodeImageDelete(id);
    }),
  );
  toolbar.addEventListener('click', event => event.stopPropagation());
  document.body.append(toolbar);
  // Only an element on the page has a height, so this follows the append. With a picture at 100
  // and a toolbar 40 high the top is 56; with a picture at 20 it would be -24, and 4 is taken.
  toolbar.style.top = `${Math.max(rect.top - toolbar.offsetHeight - 4, 4) + window.scrollY}px`;
  const right = Math.min(rect.right, document.documentElement.clientWidth - 4);
  toolbar.style.left = `${Math.max(right - toolbar.offsetWidth, 4) + window.scrollX}px`;
  picture.classList.add('mobile__selected');
  // Listens in the capture phase, so a press counts even if something below stops it. Presses on
  // the toolbar itself are let through, or its buttons would go before their click.
  const stopListening = layout.life.listen(
    document,
    'pointerdown',
    event => toolbar.contains(event.target as Node) || close(),
    true,
  );
  function close() {
    stopListening();
    toolbar.remove();
    picture?.classList.remove('mobile__selected');
  }
  return close;
}

/** On desktops: a frame over the picture, with handles to remove and to resize it. */
export function showDesktopImageToolbar(layout: TreeLayout, view: NodeView): void {
  const rect = imageOf(view)?.getBoundingClientRect();
  const image = view.node.data.relatedImage;
  if (!rect || !image) return;
  const { id } = view.node.data;
  // In the map's own units, while the frame is in screen pixels: layout.scale lies between them.
  const size = getImageBoundingRect(image);
  const resize = element('div', { id: 'desktop_image-resize' });
  const frame = element(
    'div',
    { id: 'desktop__imagetool-container', 'data-id': id },
    iconButton(mindMapIcons.close, i18n.getString('Node.remove'), { id: 'desktop_image-del' }, () => {
      frame.remove();
      layout.changes.handleNodeImageDelete(id);
    }),
    resize,
  );
  Object.assign(frame.style, {
    top: `${rect.top + window.scrollY}px`,
    left: `${rect.left + window.scrollX}px`,
    width: `${rect.width}px`,
    height: `${rect.height}px`,
  });
  frame.addEventListener('click', event => event.stopPropagation());

  resize.addEventListener('pointerdown', press => {
    press.preventDefault();
    // Moves keep coming to the handle when the pointer leaves it, and losing the capture marks the
    // end of the drag.
    resize.setPointerCapture(press.pointerId);
    localStore.setItem('userResizeImage', id);
    // Left behind, the key would keep this toolbar away from every map.
    const release = () => localStore.removeItem('userResizeImage');
    layout.life.onEnd(release);
    layout.life.listen(window, 'pagehide', release);
    // The frame may be gone by then.
    layout.life.listen(window, 'pointerup', release, { once: true });
    let wanted = size;
    resize.onpointermove = event => {
      // At scale 2, dragging 50 pixels to the right makes a picture of 200 units ask for 225. Only
      // the horizontal way counts; repairAngle answers with both sides.
      const width = size.width + (event.clientX - press.clientX) / layout.scale;
      wanted = repairAngle(width, image.width || size.width, image.height || size.height);
      frame.style.width = `${wanted.width * layout.scale}px`;
      frame.style.height = `${wanted.height * layout.scale}px`;
    };
    resize.onlostpointercapture = () => {
      release();
      frame.remove();
      // A press without a move leaves wanted at size, and nothing is stored.
      if (wanted.width !== size.width)
        layout.changes.handleNodeImageChange(id, {
          ...image,
          resizeWidth: wanted.width,
          resizeHeight: wanted.height,
        });
    };
  });
  document.body.append(frame);
}
