import { debounce } from '../../../common/timing/debounce';
import { notifyHost } from '../../shell/hostBridge';
import type { SeriesRecord, TemplateRecord } from '../../store/catalogue/catalogueTypes';

/** The host opens each view in a web view of its own. A double tap opens one. */
const openWebview = debounce((info: object) => notifyHost('openWebview', info), 200);

export const openPreview = ({ title, templateId, templateType }: TemplateRecord) =>
  openWebview({ hash: '#/preview', pagename: 'preview', title, templateId, templateType });

export const openSeries = ({ seriesId, name }: SeriesRecord) =>
  openWebview({
    hash: '#/subseries',
    pagename: 'subseries',
    currentSelectedSeriesId: seriesId,
    title: name,
  });

export const openMoreTemplates = (title: string, seriesId: number, subseriesId: number) =>
  openWebview({ hash: '#/more-templates', pagename: 'more-templates', title, seriesId, subseriesId });
