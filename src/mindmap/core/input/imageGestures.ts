import { ImagePreview } from '../../base/imagePreview/ImagePreview';
import { isDesktopClient } from '../../base/platform';
import type { ImageGestures } from '../render/drawImage';
import type { TreeLayout } from '../TreeLayout';

/** Opens the viewer once the picture has loaded; one that can't be loaded opens nothing. */
function preview(url: string): void {
  const image = new Image();
  image.onload = () => {
    const { naturalWidth, naturalHeight } = image;
    const bounds = { width: 400, height: (400 * naturalHeight) / naturalWidth };
    new ImagePreview({ url, naturalWidth, naturalHeight, bounds, filename: '' });
  };
  image.src = url;
}

export function createImageGestures(layout: TreeLayout): ImageGestures {
  const { configs, handler, template } = layout;
  return {
    imageClick(view, event) {
      if (configs.readonly) return;
      event.preventDefault();
      event.stopPropagation();
      handler.handleNodeClick(view.node, event, true, true);
      if (layout.onPhone) template.generateMobileImageToolbar(view);
      else if (layout.platform !== 'web') template.generateDesktopImageToolbar(view);
    },

    imageDoubleClick(view, event) {
      event.preventDefault();
      event.stopPropagation();
      const image = view.node.data.relatedImage;
      if (layout.onPhone || configs.readonly || !image) return;
      const { url, hash } = image;
      if (isDesktopClient(layout.platform)) {
        if (url) preview(url);
      } else if (layout.platform === 'zentova') layout.dispatch('previewImage', { data: { hash } });
    },
  };
}
