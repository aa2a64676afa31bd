/*
 * Lists library documents for a query and loads more while an element below the list is in view.
 * An observer on that element starts a load, the load appends its results, and the longer list
 * sets up a new observer. The state decides whether another load may start and what the end of the
 * list shows.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import form from '../../../common/ui/controls/form.module.css';
import { useGallery } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { notifyHost } from '../../shell/hostBridge';
import cards from '../cards/cards.module.css';
import controls from '../controls/controls.module.css';
import classes from './documents.module.css';

interface LibraryDocument {
  docId: string;
  title: string;
  cover?: string;
  url: string;
}

const perRequest = 10;

/** Documents of the library on a subject. Fetches on as the end of the list comes into view. */
export function DocumentList({ query }: { query: string }) {
  const { store } = useGallery();
  const [documents, setDocuments] = useState<LibraryDocument[]>([]);
  const [state, setState] = useState<'loading' | 'waiting' | 'failed' | 'complete'>('waiting');
  // Moves on only after a successful load, so a retry asks for the same pages again.
  const nextPage = useRef(0);
  const end = useRef<HTMLDivElement>(null);

  const load = async () => {
    // One load at a time; after an empty answer there are no more. A failed state passes, which
    // lets the retry button call this directly.
    if (!store || state === 'loading' || state === 'complete') return;
    setState('loading');
    const page = nextPage.current;
    try {
      // Two pages are fetched together, 0 and 1 first, then 2 and 3, asking for 20 documents a
      // round. If either request fails, neither page is added, so the list gets no gap.
      const answers = await Promise.all(
        [page, page + 1].map(pn => store.networkClient.fetchBaiduChannelPage({ query, rn: perRequest, pn })),
      );
      // An answer without a list counts as empty.
      const found = answers.flatMap(answer => (answer.data?.list ?? []) as LibraryDocument[]);
      nextPage.current = page + 2;
      setDocuments(before => [...before, ...found]);
      // The end is reached only when both pages bring nothing; one short page still leads to
      // another round.
      setState(found.length > 0 ? 'waiting' : 'complete');
    } catch (error) {
      getLogger('template.documents').warn('documents not loaded', errorText(error));
      setState('failed');
    }
  };
  // After a failure scrolling doesn't load again, or an end that stays in view could repeat
  // failing requests; the user has to ask.
  const onEndSeen = useEffectEvent(() => {
    if (state !== 'failed') load();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer list may still end in view.
  useEffect(() => {
    // A new observer reports its target's position once at the start. An old one would stay silent
    // if the end never left the view, and loading would stop on a tall screen.
    const observer = new IntersectionObserver(([{ isIntersecting }]) => {
      if (isIntersecting) onEndSeen();
    });
    observer.observe(end.current!);
    return () => observer.disconnect();
  }, [documents, store]);

  return (
    <>
      <ul className={cards.grid}>
        {documents.map(({ docId, title, cover, url }) => (
          <li key={docId} className={cards.card}>
            <button type="button" className={cards.open} onClick={() => notifyHost('baiduDocUrl', { url })}>
              {cover ? (
                <img className={cards.thumbnail} src={cover} alt="" loading="lazy" />
              ) : (
                <span className={`${cards.thumbnail} ${cards.placeholder}`} />
              )}
              <span className={cards.title}>{title}</span>
            </button>
          </li>
        ))}
      </ul>
      <div ref={end} className={classes.end}>
        {state === 'loading' && <span className={controls.spinner} />}
        {state === 'complete' && t('Documents.end')}
        {state === 'failed' && (
          <>
            {t(navigator.onLine ? 'Documents.failed' : 'NoSearchResult.offLine')}
            <button type="button" className={form.button} onClick={load}>
              {t('Template.retry')}
            </button>
          </>
        )}
      </div>
    </>
  );
}
