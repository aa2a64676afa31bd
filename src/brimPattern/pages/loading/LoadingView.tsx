/*
 * Lays an overlay over its children while something loads or after it has failed; the children are
 * rendered either way. Whether it shows comes from the gallery's state or from `loading`, and
 * `isRetry` only decides what it looks like. The overlay is one large button, so a tap anywhere on
 * it calls `onClick`.
 */
import type { ReactNode } from 'react';
import { isPhone, isTablet } from '../../gallery/deviceKind';
import { t } from '../../gallery/galleryL10n';
import { useGalleryState } from '../../gallery/galleryState';
import { closeGallery } from '../../gallery/hostBridge';
import { Picture, pictures } from '../../looks/pictures';
import { classNames } from '../controls/classNames';
import classes from './loading.module.css';

interface LoadingViewProps {
  loading?: boolean;
  /** It shows while this operation loads, whatever `loading` says. */
  methodName?: string;
  extraClass?: string;
  /** Offers to close the gallery, on devices that have no other way out. */
  isCancelable?: boolean;
  /**
   * Swaps the spinner for a picture, a reason and the offer to retry. The reason depends on
   * `navigator.onLine` at the time of the render, so a lost connection alone doesn't redraw it.
   */
  isRetry?: boolean;
  /**
   * Without it the tap area is disabled.
   */
  onClick?: () => void;
  children?: ReactNode;
}

export const Spinner = () => (
  <span className={classes.spinner} role="progressbar" aria-label={t('Template.loading')} />
);

/** Covers what is still loading, or what failed to. */
export function LoadingView(props: LoadingViewProps) {
  const { loading = true, methodName, extraClass, isCancelable, isRetry, onClick, children } = props;
  // An operation with no entry in the state counts as not loading. With neither prop given,
  // `loading` defaults to true and the overlay shows.
  const isShown = useGalleryState(state => (methodName ? state.loading[methodName] : loading));
  return (
    <div className={classNames(classes.view, extraClass)}>
      {isShown && (
        <div className={classes.overlay}>
          {isCancelable && (isPhone || isTablet) && (
            <button type="button" className={classes.cancel} onClick={closeGallery}>
              {t('Template.operator.cancel')}
            </button>
          )}
          <button
            type="button"
            className={classes.tapArea}
            disabled={!onClick}
            onClick={event => {
              // Otherwise a clickable element around this view would take the tap as its own too.
              event.stopPropagation();
              onClick?.();
            }}
          >
            {isRetry ? <Picture svg={navigator.onLine ? pictures.retry : pictures.offline} /> : <Spinner />}
            {isRetry && <span>{t(navigator.onLine ? 'Template.failed' : 'NoSearchResult.offLine')}</span>}
            {isRetry && <span className={classes.retry}>{t('Template.retry')}</span>}
          </button>
        </div>
      )}
      {children}
    </div>
  );
}
