/*
 * Lays out templates as large cards, sorted either by their own order or by id, and leaves it to
 * `Gradually` to draw them in portions. `Grid` is exported for other children too, and adds six
 * empty items after them.
 */
import type { ReactNode } from 'react';
import { inOrder, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import classes from './cards.module.css';
import { Gradually } from './Gradually';
import { TemplateCard } from './TemplateCard';

interface TemplateGridProps {
  templates?: readonly TemplateRecord[];
  seriesType?: number;
  /** "id" has the newest first. */
  orderBy?: 'order' | 'id';
}

export const Grid = ({ children }: { children: ReactNode }) => (
  <ul className={classes.grid}>
    {children}
    {[0, 1, 2, 3, 4, 5].map(key => (
      <li key={key} className={classes.filler} />
    ))}
  </ul>
);

export function TemplateGrid({ templates = [], seriesType, orderBy = 'order' }: TemplateGridProps) {
  // `sort` works in place, so it gets a copy and the caller's list stays as it was. Ids 3, 9, 5
  // come out as 9, 5, 3.
  const sorted =
    orderBy === 'id' ? [...templates].sort((a, b) => b.templateId - a.templateId) : inOrder(templates);
  return (
    <Grid>
      <Gradually
        items={sorted}
        draw={template => (
          <TemplateCard key={template.templateId} template={template} seriesType={seriesType} size="large" />
        )}
      />
    </Grid>
  );
}
