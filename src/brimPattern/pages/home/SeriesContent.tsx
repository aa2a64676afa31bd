/*
 * Puts the recommended subseries on top as a grid, if it has templates, and offers the others in a
 * bar that picks which one fills the area below. The pick is held as a subseries id and looked up
 * again at every render. For a series of the kind `baidu` the picked subseries' name becomes the
 * query of a document list; for other kinds its templates are drawn as cards by their `order`.
 */
import { useState } from 'react';
import { SeriesKind, type SeriesRecord } from '../../store/catalogue/catalogueTypes';
import { SubseriesBar } from '../cards/SubseriesBar';
import classes from '../cards/series.module.css';
import { TemplateGrid } from '../cards/TemplateGrid';
import { TemplateOperatorCard } from '../cards/TemplateOperatorCard';
import { DocumentList } from '../documents/DocumentList';

/** One series: what it recommends, and one of its subseries at a time. */
export function SeriesContent({ series }: { series: SeriesRecord }) {
  const [chosen, setChosen] = useState<number>();
  const recommended = series.subseriesInfo.find(({ isRecommend }) => isRecommend);
  // `filter` makes a new array, so the sort below it doesn't reorder the catalogue's own record.
  const others = series.subseriesInfo
    .filter(({ isRecommend }) => !isRecommend)
    .sort((a, b) => a.order - b.order);
  // Before a choice, or when the chosen id isn't in this series, the first by `order` is shown.
  // With no others this is undefined, and both the bar and the list stay away.
  const active = others.find(({ seriesId }) => seriesId === chosen) ?? others[0];
  return (
    <div className={classes.content}>
      {recommended && recommended.templates.length > 0 && (
        <>
          <h2>{recommended.name}</h2>
          <TemplateGrid templates={recommended.templates} seriesType={series.type} />
        </>
      )}
      {active && <SubseriesBar subseries={others} active={active} onChoose={setChosen} />}
      {active &&
        (series.type === SeriesKind.baidu ? (
          <DocumentList key={active.seriesId} query={active.name} />
        ) : (
          <ul className={classes.cards}>
            {[...active.templates]
              .sort((a, b) => a.order - b.order)
              .map(template => (
                <TemplateOperatorCard key={template.templateId} template={template} />
              ))}
          </ul>
        ))}
    </div>
  );
}
