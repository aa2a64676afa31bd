/*
 * Answers clicks on a node's picture: one selects the node and offers the toolbar that fits the
 * device, two open a larger view. Both need a map that can be written, and the second does nothing
 * on phones.
 */
import { localStore } from '../../../common/storage/localStore';
import { ImagePreview } from '../../base/imagePreview/ImagePreview';
import { isDesktopClient } from '../../base/platform';
import type { ImageGestures } from '../render/updateNodeImage';
import type { TreeLayout } from '../TreeLayout';

/** Opens the viewer once the picture has loaded; one that can't be loaded opens nothing. */
function preview(url: string, { life }: TreeLayout): void {
  const image = new Image();
  image.onload = life.guard(() => {
    const { naturalWidth, naturalHeight } = image;
    // The width is fixed and the height follows the picture's proportions: 1600 by 900 becomes 400
    // by 225. The natural size is known only after loading.
    const bounds = { width: 400, height: (400 * naturalHeight) / naturalWidth };
    new ImagePreview({ url, naturalWidth, naturalHeight, bounds, filename: '' }, { signal: life.signal });
  });
  image.src = url;
}

export function createImageGestures(layout: TreeLayout): ImageGestures {
  const { handler, template } = layout;
  return {
    imageClick(view, event) {
      if (!layout.canWrite) return;
      event.preventDefault();
      event.stopPropagation();
      handler.handleNodeClick(view.node, event, true, true);
      // Selecting may leave drawing to be done; it is finished here, before the toolbars and the
      // query below use the view's elements.
      layout.renderer.flush();
      if (layout.onPhone) {
        template.generateMobileImageToolbar(view);
        return;
      }
      // A copy now takes the image alone.
      const wrap = view.group.querySelector('.node__image-wrap');
      if (wrap) document.getSelection()?.selectAllChildren(wrap);
      const isBusy =
        layout.groupContainer.querySelector('.node__image-default') ||
        ['userResizeImage', 'userDeleteImage'].some(localStore.getItem);
      if (layout.platform !== 'web' && !isBusy) template.generateDesktopImageToolbar(view);
    },

    imageDoubleClick(view, event) {
      event.preventDefault();
      event.stopPropagation();
      const image = view.node.data.relatedImage;
      if (layout.onPhone || !layout.canWrite || !image) return;
      const { url, hash } = image;
      // The desktop client shows the picture in the page from its `url`; the other branch gives
      // the host only the `hash`, and on further platforms nothing opens.
      if (isDesktopClient(layout.platform)) {
        if (url) preview(url, layout);
      } else if (layout.platform === 'zentova') layout.dispatch('previewImage', { data: { hash } });
    },
  };
}
