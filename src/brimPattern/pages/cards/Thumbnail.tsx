import { useEffect, useRef, useState } from 'react';
import { debounce } from '../../../common/timing/debounce';
import { t } from '../../gallery/galleryL10n';
import { defaultThumbnail } from '../../looks/pictures';
import { FetchedImage } from '../controls/FetchedImage';
import classes from './cards.module.css';

interface ThumbnailProps {
  url?: string;
  templateId?: number;
  /** Not a picture of the catalogue: it is fetched at once, from the address as it is. */
  isDirect?: boolean;
}

/** The catalogue's addresses all have a query. */
export const asThumbnail = (url: string) => `${url}&sourceType=templateThumbnail`;

/** A template's picture, fetched once it has been in view. What is only scrolled past is not. */
export function Thumbnail({ url, templateId, isDirect }: ThumbnailProps) {
  const image = useRef<HTMLImageElement>(null);
  const [isSeen, setSeen] = useState(isDirect);
  useEffect(() => {
    if (isSeen) return;
    const look = debounce(
      (entries: IntersectionObserverEntry[]) => setSeen(entries.at(-1)?.isIntersecting),
      500,
      { leading: true, maxWait: 500 },
    );
    const observer = new IntersectionObserver(look);
    observer.observe(image.current!);
    return () => {
      look.cancel();
      observer.disconnect();
    };
  }, [isSeen]);
  return (
    // The frame has the size, whatever becomes of the picture.
    <span className={classes.thumbnail}>
      <FetchedImage
        ref={image}
        src={isSeen && url ? (isDirect ? url : asThumbnail(url)) : undefined}
        fallback={defaultThumbnail}
        alt={t('TemplateCard.thumbnail.alt')}
        data-id={templateId}
      />
    </span>
  );
}
