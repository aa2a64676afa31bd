/*
 * Offers a new user a few templates to begin with, each of which can be previewed or applied
 * directly. The page asks for recommendations once per store while online, then reads the
 * suggestions from that store, and reads them again whenever the store reports a change. Loading,
 * failure and the connection decide together whether cards, placeholders, a retry or an offline
 * notice is shown.
 */
import { useEffect, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { openMobilePreview } from '../../gallery/galleryActions';
import { useGallery, useIsBusinessUser } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { closeGallery, sendGalleryAnalytics } from '../../gallery/hostBridge';
import type { TemplateRecord } from '../../store/catalogue/catalogueTypes';
import { listSuggestions, recommendTemplates } from '../../store/catalogue/recommendTemplates';
import { usualApplyType } from '../apply/applyTypes';
import { useApplyTemplate } from '../apply/useApplyTemplate';
import cards from '../cards/cards.module.css';
import { Grid } from '../cards/TemplateGrid';
import { Thumbnail } from '../cards/Thumbnail';
import { ButtonType, GalleryButton } from '../controls/GalleryButton';
import { OfflineBlock } from '../controls/messages';
import { useOnLine } from '../controls/useOnLine';
import { LoadingView } from '../loading/LoadingView';
import { CardPlaceholder } from '../loading/placeholders';
import classes from './newUser.module.css';

const log = getLogger('template.nux');
/**
 * Every step of this page is reported under the same category and label, so only the step's name
 * differs.
 */
const track = (step: string) => sendGalleryAnalytics('nux_templates', step, 'nux_journey');

function NuxTemplateCard({ template }: { template: TemplateRecord }) {
  const apply = useApplyTemplate(template);
  const isTeam = useIsBusinessUser();
  const preview = () => {
    track('show_template_preview');
    openMobilePreview(template);
  };
  // No menu is opened here: `usualApplyType` chooses the way to apply from the template and the
  // kind of account.
  const tryOut = () => {
    track('click_template_apply');
    apply(usualApplyType(template, isTeam));
  };
  return (
    <li className={`${cards.card} ${cards.large} ${classes.card}`}>
      <button type="button" className={cards.open} onClick={preview}>
        <Thumbnail url={template.previewImage} isDirect />
        <span className={cards.title}>{template.title}</span>
        <span className={classes.bar} />
      </button>
      <GalleryButton type={ButtonType.UNFILLED_PRIMARY} onClick={tryOut}>
        {t('Nux.try')}
      </GalleryButton>
    </li>
  );
}

/** Suggests templates for a first note. */
export function NuxTemplates() {
  const { store, config } = useGallery();
  const [templates, setTemplates] = useState<TemplateRecord[]>([]);
  const [isLoading, setLoading] = useState(true);
  const [hasFailed, setFailed] = useState(false);
  const isOnLine = useOnLine();
  const isEmpty = templates.length === 0;
  useEffect(() => track('show_nux_templates'), []);
  // This only reads the store again and sends no new request for recommendations. If reading
  // fails, the cards on screen stay. `off` needs the very function given to `on`, hence the
  // constant.
  useEffect(() => {
    if (!store) return;
    const refresh = () => void listSuggestions(store).then(setTemplates, () => {});
    store.on('change', refresh);
    return () => store.off('change', refresh);
  }, [store]);
  // Once it has worked, the connection may come and go.
  const [askedStore, setAskedStore] = useState<typeof store>();
  // True until the current store has been asked. For example, going offline and online after a
  // finished request leaves `askedStore === store`, so nothing is asked again; another store makes
  // it true once more.
  const isDue = isOnLine && askedStore !== store;
  // Each step handles its own failure, so the chain always reaches the last one. Suggestions are
  // read even if the request failed, because the store may still hold some, and `hasFailed` alone
  // then doesn't hide them.
  useEffect(() => {
    if (!store || !isDue) return;
    recommendTemplates(store)
      .then(
        () => setFailed(false),
        error => {
          log.warn('no suggestions', errorText(error));
          setFailed(true);
        },
      )
      .then(() => listSuggestions(store))
      .then(setTemplates, error => log.warn('suggestions not read', errorText(error)))
      .then(() => {
        // Loading ends only after the suggestions were read or that reading failed; otherwise an
        // empty grid could show for a moment.
        setLoading(false);
        // Set after a failure as well, so a failed request isn't repeated by itself; `retry`
        // clears it.
        setAskedStore(store);
      });
  }, [store, isDue]);

  // Forgetting the asked store makes `isDue` true again, which runs the effect above. `hasFailed`
  // can stay set, since the loading state keeps the retry view away.
  const retry = () => {
    setLoading(true);
    setAskedStore(undefined);
  };
  // A missing account type becomes the text `UNDEFINED`, which is looked up like any other.
  const accountType = String(config?.user?.accountType).toUpperCase();
  // A translation equal to its key counts as no name for the account, and the plain title is used.
  const isNamed = t(accountType) !== accountType;
  // The connection is checked first, so the offline notice replaces even loaded cards. The retry
  // view needs a finished, failed request and no templates at all; in the other cases the grid
  // shows four large placeholders or the cards.
  return (
    <main id="scrollWrapper">
      <header className={classes.header}>
        <button
          type="button"
          className={classes.skip}
          onClick={() => {
            closeGallery();
            track('click_jump_btn');
          }}
        >
          {t('Nux.skip')}
        </button>
        <h1>{isNamed ? t('Nux.title', { ACCOUNT: t(accountType) }) : t('Nux.title.plain')}</h1>
        <h2>{t('Nux.hint')}</h2>
      </header>
      <div className={classes.cards}>
        {!isOnLine ? (
          <OfflineBlock />
        ) : !isLoading && hasFailed && isEmpty ? (
          <LoadingView extraClass={classes.failure} isRetry onClick={retry} />
        ) : (
          <Grid>
            {isLoading
              ? [0, 1, 2, 3].map(key => <CardPlaceholder key={key} type="large" />)
              : templates.map(template => <NuxTemplateCard key={template.templateId} template={template} />)}
          </Grid>
        )}
      </div>
    </main>
  );
}
