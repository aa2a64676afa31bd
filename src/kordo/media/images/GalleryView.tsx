import { Gallery } from '../../../common/ui/gallery/Gallery';
import { kordoL10n } from '../../base/l10n/localizer';
import type { PreviewItem } from '../../base/store/slices/note/preview';
import { useStoreValue } from '../../base/store/useStoreValue';

const pictureOf = ({ $node, dom }: PreviewItem) => {
  const { url, src, alt } = $node.nodeAfter?.attrs ?? {};
  return { src: dom?.currentSrc || url || src || '', alt: alt ?? '' };
};

/** The note's pictures in the whole window. */
export function GalleryView() {
  const preview = useStoreValue(state => state.preview);
  if (!preview) return null;
  const { items, onChange, ...others } = preview;
  const labels = {
    previous: kordoL10n.t('prevs'),
    next: kordoL10n.t('next'),
    close: kordoL10n.t('ai close'),
  };
  return (
    <Gallery
      {...others}
      pictures={items.map(pictureOf)}
      labels={labels}
      onChange={index => onChange?.(items[index])}
    />
  );
}
