import { createContext, useContext } from 'react';
import type { SetupConfig } from '../../common/host/mediator/MediatorApp';
import type { GalleryTemplateStore } from '../store/catalogue/GalleryTemplateStore';

/** What every part of the page knows. Until the host has set it up there is only `pageInfo`. */
export interface GalleryContextValue {
  config?: SetupConfig;
  store?: GalleryTemplateStore;
  /** What the page was opened for. */
  pageInfo: Record<string, any>;
}

export const GalleryContext = createContext<GalleryContextValue>({ pageInfo: {} });
export const useGallery = (): GalleryContextValue => useContext(GalleryContext);
