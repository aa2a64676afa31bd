import { useEffect, useMemo } from 'react';
import { setPageLanguage } from '../../common/dom/setPageLanguage';
import { mapLocale, texts } from '../texts/texts';

/** Brings the page's texts into the host's language, and its colours into the host's mode. */
export function usePageLook(locale: string, darkmode: boolean): void {
  // Not an effect: the views below read their texts in this very rendering.
  useMemo(() => texts.setLocale(mapLocale(locale)), [locale]);
  useEffect(() => setPageLanguage(mapLocale(locale)), [locale]);
  useEffect(() => {
    document.documentElement.dataset.theme = darkmode ? 'dark' : 'light';
  }, [darkmode]);
}
