/*
 * Shows one subseries as a grid, picked from the catalogue by the two ids in the page info.
 */
import { useGallery } from '../../shell/galleryContext';
import { notifyHost } from '../../shell/hostBridge';
import { TemplateGrid } from '../cards/TemplateGrid';
import { PageHeader } from '../controls/PageHeader';
import { useSeries } from './useSeries';

/** All templates of one subseries. */
export function MoreTemplatesPage() {
  const { pageInfo } = useGallery();
  const series = useSeries().find(({ seriesId }) => seriesId === pageInfo.seriesId);
  // Undefined until the series is found. Meanwhile the title from the page info stands in and the
  // grid is left out.
  const subseries = series?.subseriesInfo.find(({ seriesId }) => seriesId === pageInfo.subseriesId);
  return (
    <>
      <PageHeader
        title={subseries?.name ?? pageInfo.title ?? ''}
        onBack={() => notifyHost('closeWebview', { hash: '#/more-templates', pagename: 'more-templates' })}
      />
      {subseries && <TemplateGrid templates={subseries.templates} seriesType={series?.type} />}
    </>
  );
}
