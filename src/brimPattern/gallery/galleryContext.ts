import { createContext, useContext } from 'react';
import type { TemplateType } from '../store/catalogue/catalogueTypes';
import type { GalleryTemplateStore } from '../store/catalogue/GalleryTemplateStore';
import type { SetupConfig } from '../store/SetupConfig';

/** What the page was opened for: what another view asked of the host, or a link from outside. */
export interface PageInfo {
  pagename?: string;
  title?: string;
  tab?: string;
  templateId?: number | string;
  templateType?: TemplateType;
  seriesId?: number | string;
  subseriesId?: number | string;
  currentSelectedSeriesId?: number;
}

/** What every part of the page knows. Until the host has set it up there is only `pageInfo`. */
export interface GalleryContextValue {
  config?: SetupConfig;
  store?: GalleryTemplateStore;
  pageInfo: PageInfo;
}

export const GalleryContext = createContext<GalleryContextValue>({ pageInfo: {} });
export const useGallery = (): GalleryContextValue => useContext(GalleryContext);

export const useIsBusinessUser = (): boolean => Boolean(useGallery().config?.user?.businessID);
export const isAndroidClient = (config?: SetupConfig): boolean => config?.env?.client === 'android';

/** The page is one of the app's own tabs, and so can't be left. */
export const isInTabBar = (): boolean => new URLSearchParams(location.search).get('scene') === 'tabbar';
