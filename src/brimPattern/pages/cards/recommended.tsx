/*
 * Draws a series' recommended templates as a titled row of pictures, in two variants that differ
 * only in what a press does. `Row` takes care of the heading and the order and gets the kind of
 * tile as a component; both kinds wrap the same `Tile` and hand it their own action. One opens the
 * preview through `openPreview`, the other through a gallery action.
 */
import type { ComponentType } from 'react';
import { openTemplatePreview } from '../../gallery/galleryActions';
import { inOrder, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { afterTaps, openPreview } from '../controls/openPage';
import classes from './cards.module.css';
import { Thumbnail } from './Thumbnail';

interface TileProps {
  template: TemplateRecord;
}

interface RowProps {
  recommendTemplates?: readonly TemplateRecord[];
  recommendSeriesName?: string;
}

/**
 * The tile shows no text, so the title serves as its accessible name and as its tip.
 */
function Tile({ template: { title, thumbnailUrl, templateId }, onTap }: TileProps & { onTap: () => void }) {
  return (
    <li>
      <button type="button" className={classes.open} aria-label={title} data-tip={title} onClick={onTap}>
        <Thumbnail url={thumbnailUrl} templateId={templateId} />
      </button>
    </li>
  );
}

/**
 * `Item` is a component made once for the module; one created during rendering would be a new type
 * each time, and React would mount every tile afresh.
 */
function Row({
  recommendTemplates,
  recommendSeriesName,
  Item,
}: RowProps & { Item: ComponentType<TileProps> }) {
  // A missing list and an empty one both leave out the heading too.
  if (!recommendTemplates?.length) return null;
  return (
    <section className={classes.section}>
      <header className={classes.sectionHeader}>
        <h2>{recommendSeriesName}</h2>
      </header>
      <ul className={classes.tiles}>
        {inOrder(recommendTemplates).map(template => (
          <Item key={template.templateId} template={template} />
        ))}
      </ul>
    </section>
  );
}

const RecommendTile = ({ template }: TileProps) => (
  <Tile template={template} onTap={() => afterTaps(() => openPreview(template))} />
);
const RecommendTemplateItem = ({ template }: TileProps) => (
  <Tile template={template} onTap={() => openTemplatePreview(template)} />
);

/** What a series recommends, as pictures that each open a view of their own. */
export const RecommendRow = (props: RowProps) => <Row {...props} Item={RecommendTile} />;

/** The same where the preview opens over the page. */
export const RecommendTemplates = (props: RowProps) => <Row {...props} Item={RecommendTemplateItem} />;
