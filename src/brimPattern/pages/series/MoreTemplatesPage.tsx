/*
 * Finds the subseries named by the ids in `pageInfo` in the catalogue and shows its templates as a
 * grid.
 */
import { useGallery } from '../../gallery/galleryContext';
import { Grid, TemplateGrid } from '../cards/TemplateGrid';
import { CardPlaceholder } from '../loading/placeholders';
import { useCatalogue } from './useCatalogue';

/** All templates of one subseries. The host names them above the page, beside its way back. */
export default function MoreTemplatesPage() {
  const { pageInfo } = useGallery();
  const series = useCatalogue().seriesInfo.find(({ seriesId }) => seriesId === pageInfo.seriesId);
  // Undefined until the catalogue has both ids. Till then the page shows six placeholders and
  // counts as busy; an empty subseries shows them without being busy.
  const subseries = series?.subseriesInfo.find(({ seriesId }) => seriesId === pageInfo.subseriesId);
  return (
    <main id="scrollWrapper" aria-busy={!subseries}>
      {subseries?.templates.length ? (
        <TemplateGrid templates={subseries.templates} seriesType={series?.type} />
      ) : (
        <Grid>
          {[0, 1, 2, 3, 4, 5].map(key => (
            <CardPlaceholder key={key} type="large" />
          ))}
        </Grid>
      )}
    </main>
  );
}
