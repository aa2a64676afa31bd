/*
 * Renders the image preview, the popover menu and the page's menus from one shared store into a
 * `vq-components` element at the end of the body. The preview is drawn only while the state holds
 * one.
 */
import { createRoot } from 'react-dom/client';
import { useStoreValue } from '../../base/store/useStoreValue';
import { PageMenus } from '../components/PageMenus';
import { PopoverMenuContainer } from '../components/PopoverMenuContainer';
import { ImagePreview } from '../components/preview/ImagePreview';

function Overlays() {
  const { preview, popoverMenu } = useStoreValue(state => state);
  return (
    <>
      {preview && <ImagePreview {...preview} />}
      <PopoverMenuContainer {...popoverMenu} />
      <PageMenus />
    </>
  );
}

/** The components that an editor's plugins open, for an editor without the page around it. */
export function mountOverlays(): void {
  // A second root would draw the same store's overlays twice, so repeated calls do nothing.
  if (document.querySelector('vq-components')) return;
  createRoot(document.body.appendChild(document.createElement('vq-components'))).render(<Overlays />);
}
