import { debounce } from '../../../common/timing/debounce';
import { TemplateGalleryBridge } from '../../gallery/hostBridge';
import type { SeriesRecord, TemplateRecord } from '../../store/catalogue/catalogueTypes';

/** The host opens each view in a web view of its own: a burst of taps opens one, and counts once. */
export const afterTaps = debounce((act: () => void) => act(), 200);

const openWebview = (pagename: string, info: object) =>
  TemplateGalleryBridge.notify('openWebview', { hash: `#/${pagename}`, pagename, ...info });

export const closePreview = () =>
  TemplateGalleryBridge.notify('closeWebview', { hash: '#/preview', pagename: 'preview' });

export const openPreview = ({ title, templateId, templateType }: TemplateRecord) =>
  openWebview('preview', { title, templateId, templateType });

export const openSeries = ({ seriesId, name }: SeriesRecord) =>
  openWebview('subseries', { currentSelectedSeriesId: seriesId, title: name });

export const openMoreTemplates = (title: string, seriesId: number, subseriesId: number) =>
  openWebview('more-templates', { title, seriesId, subseriesId });
