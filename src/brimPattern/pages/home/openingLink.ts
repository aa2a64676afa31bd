import type { SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { openPreview, openSeries } from '../controls/openPage';

const ids = ['templateId', 'subseriesId', 'seriesId'];
const sameId = (id: number, text: string | null) => text !== null && text !== '' && id === Number(text);

function open(link: URLSearchParams, series: readonly SeriesRecord[]): void {
  const [templateId, subseriesId, seriesId] = ids.map(id => link.get(id));
  if (templateId) {
    const templates = series.flatMap(({ subseriesInfo }) => subseriesInfo.flatMap(entry => entry.templates));
    const template = templates.find(entry => sameId(entry.templateId, templateId));
    if (template) openPreview(template);
    return;
  }
  const found = series.find(entry =>
    subseriesId
      ? entry.subseriesInfo.some(inner => sameId(inner.seriesId, subseriesId))
      : sameId(entry.seriesId, seriesId),
  );
  if (found) openSeries(found);
}

/**
 * Opens what an address asks for, once the catalogue is there: a template, else the series of a
 * subseries, else a series. Once only: the catalogue comes again with every sync.
 */
export function openingLink(search: string): (series: readonly SeriesRecord[]) => void {
  const link = new URLSearchParams(search);
  let isAsked = ids.some(id => link.get(id)) && !link.get('tab');
  return series => {
    if (!isAsked || series.length === 0) return;
    isAsked = false;
    open(link, series);
  };
}
