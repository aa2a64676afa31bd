import type { TemplateRecord } from '../../store/catalogue/catalogueTypes';
import classes from './cards.module.css';
import { TemplateCard } from './TemplateCard';

interface TemplateGridProps {
  templates: readonly TemplateRecord[];
  seriesType?: number;
  /** "id" has the newest first. */
  orderBy?: 'order' | 'id';
}

export function TemplateGrid({ templates, seriesType, orderBy = 'order' }: TemplateGridProps) {
  const sorted = [...templates].sort((a, b) =>
    orderBy === 'id' ? b.templateId - a.templateId : a.order - b.order,
  );
  return (
    <ul className={classes.grid}>
      {sorted.map(template => (
        <TemplateCard key={template.templateId} template={template} seriesType={seriesType} />
      ))}
    </ul>
  );
}
