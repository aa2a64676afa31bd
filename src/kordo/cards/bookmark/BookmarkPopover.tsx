/*
 * Shows the form that asks for a web address and starts the making of a card from it. The store
 * holds whether the form is open, loading or in error; the form itself holds only the typed text
 * and whether the host is late. Submitting checks the address, keeps the place for the card, then
 * asks the host. The answer arrives through the `bookmark` command, which inserts the card and
 * closes the form.
 */
import type { EditorView } from 'prosemirror-view';
import { type FormEvent, useEffect, useState } from 'react';
import { mayFetch } from '../../../common/trust/addresses';
import form from '../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { selectionRect } from '../../base/geometry/selectionRect';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import {
  dismissBookmarkPopover,
  showBookmarkLoadingStatus,
  showBookmarkPopoverErrorInfo,
} from '../../base/store/actions';
import { dispatchToStore, type StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { parseLinkUrl } from '../../base/text/linkUrl';
import { expectCard } from './bookmarkCommand';

/**
 * Defined once outside the component, so the selector is the same function on each render.
 */
const popoverOf = (state: StoreState) => state.bookmarkPopover;
const t = (key: string) => kordoL10n.t(key);

const errorTexts = {
  network: 'No Internet Connection',
  invalid: 'Invalid Link',
  other: 'Unknown Error',
} as const;

/** How long the host may take to look at the page. */
const longestWait = 15_000;

/**
 * Closing by hand gives the focus back to the editor. When the note itself ends, the popover below
 * is only dismissed, without moving the focus.
 */
function close(): void {
  dispatchToStore(dismissBookmarkPopover());
  getEditorInstance()?.view.focus();
}

/**
 * Has the host look the page up; it answers with the command `bookmark`. Without a host the card has
 * its address alone.
 */
function makeCard(view: EditorView, address: string, isLink: boolean): void {
  // The parsed, full form of the address is used from here on. If it can't be parsed or may not be
  // fetched, the form shows the error, and nothing is kept or sent.
  const url = parseLinkUrl(address)?.full;
  if (!url || !mayFetch(url)) {
    dispatchToStore(showBookmarkPopoverErrorInfo({ error: 'invalid' }));
    return;
  }
  const request = { type: isLink ? 'transform' : 'insert', url };
  dispatchToStore(showBookmarkLoadingStatus(true));
  // Must come before the request is sent: the answer looks up its place by this same address, and
  // without one the card would go to whatever is selected by then. An earlier request for the
  // address is dropped.
  expectCard(view, url, isLink);
  // If the host took the request, the form stays open and loading until the answer. Otherwise the
  // command runs at once with the address alone, and the form closes.
  if (HostNotifier.send('bookmark', { ...request })) return;
  getEditorInstance()?.execCommand('bookmark', request);
  close();
}

/** Asks for the address of a web page to show as a card. */
export function BookmarkPopover() {
  const { show, url, loading, error, timestamp } = useStoreValue(popoverOf);
  const view = getEditorInstance()?.view;
  if (!show || !view) return null;
  return (
    <FloatingPanel
      label={t('Insert Bookmark')}
      anchor={() => selectionRect(view)}
      context={view.dom}
      onClose={close}
      note={{ lives: noteLives, close: () => dispatchToStore(dismissBookmarkPopover()) }}
    >
      <AddressForm key={timestamp} view={view} url={url} loading={loading} error={error} />
    </FloatingPanel>
  );
}

interface AddressFormProps extends Pick<StoreState['bookmarkPopover'], 'url' | 'loading' | 'error'> {
  view: EditorView;
}

function AddressForm({ view, url, loading, error }: AddressFormProps) {
  // `url` is only the starting value. A new `timestamp` changes the form's key, so React mounts a
  // fresh form and neither the old text nor the lateness carries over.
  const [address, setAddress] = useState(url);
  const [isLate, setLate] = useState(false);
  // Each start of loading clears the lateness and starts a timer of 15 seconds; the end of
  // loading, or the form's going, stops it.
  useEffect(() => {
    if (!loading) return;
    setLate(false);
    const timer = setTimeout(() => {
      // Ending the loading runs the effect again, but it returns before `setLate(false)`, so the
      // timeout message stays while the button works again. The request isn't withdrawn: its place
      // is still kept, and a later answer can still make the card.
      setLate(true);
      dispatchToStore(showBookmarkLoadingStatus(false));
    }, longestWait);
    return () => clearTimeout(timer);
  }, [loading]);

  // An error from the store goes before the timeout. With neither, this is false and the hint is
  // shown.
  const problem = error ? errorTexts[error] : isLate && 'Timeout';
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Spaces alone submit nothing. A form opened with an address transforms that link into a card;
    // one opened empty inserts a card at the selection.
    if (address.trim() && !loading) makeCard(view, address.trim(), Boolean(url));
  };
  return (
    <form className={form.form} style={{ width: 340 }} onSubmit={submit} aria-busy={loading}>
      <h2 className={form.title}>{t('Insert Bookmark')}</h2>
      <input
        className={form.input}
        // biome-ignore lint/a11y/noAutofocus: the writer asked for the form to give an address.
        autoFocus
        inputMode="url"
        aria-label={t('Paste Link')}
        aria-invalid={Boolean(problem)}
        placeholder={t('Paste Link')}
        value={address}
        onChange={event => setAddress(event.target.value)}
      />
      {problem ? (
        <p role="alert" className={form.error}>
          {t(problem)}
        </p>
      ) : (
        <p className={form.hint}>{t('This block will obtain the basic information of the link')}</p>
      )}
      <div className={form.actions}>
        <button
          type="submit"
          className={`${form.button} ${form.primary}`}
          disabled={loading || !address.trim()}
        >
          {t('Create')}
        </button>
      </div>
    </form>
  );
}
