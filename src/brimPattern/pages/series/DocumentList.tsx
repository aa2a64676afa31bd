/*
 * Searches the library for the query and shows the results as template cards in an endless list.
 * `load` asks for the pages and decides the next state, which drives the rest: `first` starts a
 * load from the effect, `more` lets scrolling go on, `failed` offers a retry and `complete` ends
 * it.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { addressRuns } from '../../../common/trust/addresses';
import { useGallery } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { SeriesKind, type TemplateRecord } from '../../store/catalogue/catalogueTypes';
import type { LibraryDocument } from '../../store/service/serviceReplies';
import { TemplateOperatorList } from '../cards/TemplateOperatorCard';
import { ButtonType, GalleryButton } from '../controls/GalleryButton';
import { InfiniteScroll } from '../loading/InfiniteScroll';
import { LoadingView } from '../loading/LoadingView';
import classes from './series.module.css';

const perRequest = 10;

/**
 * The cards share templateId 0, so `docId` is what tells them apart.
 */
const asCard = ({ docId, title, cover, url }: LibraryDocument): TemplateRecord => ({
  ...{ docId, title, url },
  description: title,
  thumbnailUrl: cover,
  templateId: 0,
  templateType: 'NOTE',
  state: 'PRODUCTION',
  construction: {},
  order: 0,
});

/** Documents of the library on a subject, two pages at a time. */
export function DocumentList({ query }: { query: string }) {
  const { store } = useGallery();
  const [documents, setDocuments] = useState<TemplateRecord[]>([]);
  const [state, setState] = useState<'first' | 'more' | 'failed' | 'complete'>('first');
  const nextPage = useRef(0);

  const load = async () => {
    const page = nextPage.current;
    try {
      // The first call asks for pages 0 and 1, 10 documents each, and the next one for 2 and 3.
      const answers = await Promise.all(
        [page, page + 1].map(pn => store?.networkClient.fetchBaiduChannelPage({ query, rn: perRequest, pn })),
      );
      const found = answers
        .flatMap(answer => answer?.data?.list ?? [])
        .filter(({ url }) => !addressRuns(url))
        .map(asCard);
      // The library's pages may overlap, and its last may come again and again.
      const all = [...new Map([...documents, ...found].map(card => [card.docId, card])).values()];
      // Moved on after both answers have come, so a retry after a failure asks for the same two
      // pages.
      nextPage.current = page + 2;
      setDocuments(all);
      // A document known already keeps its place and takes the newer card. With 20 shown and 20
      // repeats found the length stays 20, and the list is complete.
      setState(all.length > documents.length ? 'more' : 'complete');
    } catch (error) {
      getLogger('template.documents').warn('documents not loaded', errorText(error));
      setState('failed');
    }
  };
  // Lets the effect call the newest `load` while depending on `state` alone.
  const loadFirst = useEffectEvent(load);
  useEffect(() => {
    if (state === 'first') loadFirst();
  }, [state]);

  const hasFailed = state === 'failed';
  if (documents.length === 0 && state !== 'complete')
    return (
      <LoadingView
        extraClass={classes.loading}
        isRetry={hasFailed}
        onClick={hasFailed ? () => setState('first') : undefined}
      />
    );
  // `load` catches its failures, so `done` runs after a failed request too.
  return (
    <InfiniteScroll
      callback={done => load().then(done)}
      triggerTop={200}
      deactive={state !== 'more'}
      customerAnchor={
        hasFailed ? (
          <GalleryButton type={ButtonType.NORMAL} onClick={() => setState('more')}>
            {t('Template.retry')}
          </GalleryButton>
        ) : undefined
      }
    >
      <TemplateOperatorList templates={documents} seriesType={SeriesKind.baidu} />
    </InfiniteScroll>
  );
}
