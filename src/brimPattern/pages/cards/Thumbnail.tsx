import { useState } from 'react';
import { t } from '../../shell/galleryL10n';
import classes from './cards.module.css';

/** A template's picture, fetched when it comes into view. */
export function Thumbnail({ url }: { url?: string }) {
  const [failed, setFailed] = useState<string>();
  if (!url || failed === url) return <span className={`${classes.thumbnail} ${classes.placeholder}`} />;
  return (
    <img
      className={classes.thumbnail}
      src={`${url}&sourceType=templateThumbnail`}
      alt={t('TemplateCard.thumbnail.alt')}
      loading="lazy"
      draggable={false}
      onError={() => setFailed(url)}
    />
  );
}
