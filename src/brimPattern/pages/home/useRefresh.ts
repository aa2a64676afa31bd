import { useGallery } from '../../gallery/galleryContext';
import { refreshOwnTemplates } from '../manager/embeddedManager';

/** Fetches the catalogue and the user's own templates anew. */
export function useRefresh(): () => void {
  const { store } = useGallery();
  return () => {
    store?.activateSync(true);
    refreshOwnTemplates();
  };
}
