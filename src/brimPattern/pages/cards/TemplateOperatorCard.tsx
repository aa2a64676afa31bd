/*
 * Lists templates as cards that can be previewed or applied without leaving the list. The same
 * card also serves documents, told apart by `seriesType`, which are opened through the host and
 * never applied. A click on the card opens it; the apply button takes the usual type, and the menu
 * lets the user pick one. Both ways share one apply function, and so the page's applying flag.
 */
import type { MouseEvent } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { isTablet } from '../../gallery/deviceKind';
import { createMenu, openTemplatePreview } from '../../gallery/galleryActions';
import { useIsBusinessUser } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { sendGalleryAnalytics, TemplateGalleryBridge } from '../../gallery/hostBridge';
import { icons } from '../../looks/icons';
import { SpriteIcon } from '../../looks/SpriteIcon';
import {
  countTemplateNotes,
  inOrder,
  SeriesKind,
  type TemplateRecord,
  type TemplateType,
} from '../../store/catalogue/catalogueTypes';
import { applyTypes, usualApplyType } from '../apply/applyTypes';
import { useApplyTemplate } from '../apply/useApplyTemplate';
import { ButtonType, GalleryButton, IconButton } from '../controls/GalleryButton';
import { Gradually } from './Gradually';
import classes from './operator.module.css';
import { TemplateBadge } from './TemplateBadge';
import { Thumbnail } from './Thumbnail';

function Count({ kind, count }: { kind: 'note' | 'notebook'; count: number }) {
  const label = t(`TemplateCard.operator.${kind}`, { COUNT: count });
  // A tablet shows the label beside the number; elsewhere it is kept for the tip.
  return (
    <span data-tip={isTablet ? undefined : `${count} ${label}`}>
      <SpriteIcon svg={icons[kind]} size={18} />
      {count} {isTablet && label}
    </span>
  );
}

/** A card that says what is in the template, and applies it on the spot; or a document of the library. */
function TemplateOperatorCard({ template, seriesType }: { template: TemplateRecord; seriesType?: number }) {
  const { templateId, title, description, templateType, construction, badge, thumbnailUrl, url } = template;
  const isTeam = useIsBusinessUser();
  const apply = useApplyTemplate(template);
  const isDocument = seriesType === SeriesKind.baidu;
  // The notebook count is shown only above zero, the note count for any template, even at zero.
  const [notes, notebooks] = countTemplateNotes(construction);

  // Also serves the preview button, which has no handler of its own: its click rises to the list
  // item. Stopping that click would leave the button dead.
  const open = () =>
    isDocument ? TemplateGalleryBridge.notify('baiduDocUrl', { url }) : openTemplatePreview(template);
  const onApply = (event: MouseEvent) => {
    // Without this the click would rise to the card and open the preview as well.
    event.stopPropagation();
    if (isDocument) {
      sendGalleryAnalytics('show_public_templates_templates', `wenku-${templateId}`);
      // The click no longer reaches the card, so the document has to be opened from here.
      open();
      return;
    }
    if (isTablet) sendGalleryAnalytics('click_button_apply', String(templateId));
    // Applies without asking: a `NOTEBOOK` template becomes a `SPACE`, but stays a `NOTEBOOK` for
    // a business user, who is offered nothing else.
    apply(usualApplyType(template, isTeam));
  };
  const onMore = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation();
    // Puts the usual type first, so `NOTEBOOK`, `SPACE` becomes `SPACE`, `NOTEBOOK`. Reversing in
    // place is harmless, as `applyTypes` builds a new array for each call.
    const known = applyTypes(templateType, isTeam).reverse();
    // A type that `applyTypes` doesn't know gives an empty list, and the menu then offers a space
    // alone.
    const types: TemplateType[] = known.length > 0 ? known : ['SPACE'];
    // `currentTarget` is the button even where the click landed on the icon within it. The ids
    // can't clash, as a list holds at most one type besides `NOTEBOOK`.
    createMenu({
      anchorElement: event.currentTarget,
      items: types.map(type => ({
        id: type === 'NOTEBOOK' ? 1 : 0,
        label: t(`Menu.item.${type.toLowerCase()}`),
        action: () => apply(type),
      })),
    });
  };

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: its buttons take the keys.
    <li className={classes.card} onClick={open}>
      <div className={classes.picture}>
        <Thumbnail url={thumbnailUrl} templateId={templateId} isDirect={isDocument} />
        {seriesType !== SeriesKind.searchResult && <TemplateBadge badge={badge} isDrawn={!isTablet} />}
        {!isDocument && (
          <IconButton
            svg={commonIcons.more}
            label={t('TemplateCard.operator.more')}
            extraClass={classes.more}
            onClick={onMore}
          />
        )}
      </div>
      <div className={classes.about}>
        {!isDocument && <h3>{title}</h3>}
        <p className={isDocument ? classes.documentTitle : undefined}>{description}</p>
        <div className={classes.counts}>
          {isDocument && t('TemplateCard.operator.apply.baidu')}
          {notebooks > 0 && <Count kind="notebook" count={notebooks} />}
          {!isDocument && <Count kind="note" count={notes} />}
        </div>
      </div>
      <div className={classes.applyBar}>
        {!isDocument && (
          <GalleryButton type={ButtonType.UNFILLED_PRIMARY}>
            {t('TemplateCard.operator.applyBar.preview')}
          </GalleryButton>
        )}
        <GalleryButton onClick={onApply}>
          {t(`TemplateCard.operator.applyBar${isDocument ? '.baidu' : isTablet ? '.mobile' : ''}`)}
          {isTablet && !isDocument && <SpriteIcon svg={icons.arrow} width={8} height={16} />}
        </GalleryButton>
      </div>
    </li>
  );
}

export function TemplateOperatorList({
  templates,
  seriesType,
}: {
  templates?: readonly TemplateRecord[];
  seriesType?: number;
}) {
  // Sorted first and then drawn in portions, so later portions only add to the end. An entry is
  // keyed by its `docId` where it has one, otherwise by its `templateId`.
  return (
    <ul className={classes.list}>
      <Gradually
        items={inOrder(templates)}
        draw={template => (
          <TemplateOperatorCard
            key={template.docId ?? template.templateId}
            template={template}
            seriesType={seriesType}
          />
        )}
      />
    </ul>
  );
}
