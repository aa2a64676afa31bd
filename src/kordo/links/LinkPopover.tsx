import { type FormEvent, useState } from 'react';
import form from '../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../common/ui/popover/FloatingPanel';
import { linkAroundSelection } from '../base/document/linkMarks';
import { getEditorInstance } from '../base/editor/editorInstance';
import { noteLives } from '../base/editor/noteLives';
import { pluginKeys } from '../base/editor/pluginKeys';
import { rangeRect } from '../base/geometry/selectionRect';
import { kordoL10n } from '../base/l10n/localizer';
import { copyAddress } from '../base/page/copyAddress';
import { createToast, dismissLinkPopover, showLinkEditPopover } from '../base/store/actions';
import { dispatchToStore, type StoreState } from '../base/store/editorStore';
import { useStoreValue } from '../base/store/useStoreValue';
import { openLink } from './linkPointer';
import classes from './linkPopover.module.css';

type Popover = StoreState['linkPopover'];

const popoverOf = (state: StoreState): Popover => state.linkPopover;
const t = (key: string) => kordoL10n.t(key);

function close(): void {
  dispatchToStore(dismissLinkPopover());
  getEditorInstance()?.view.focus();
}

function run(command: string, value?: unknown): void {
  getEditorInstance()?.execCommand(command, value);
  close();
}

async function copy(href: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(href);
  } catch {
    // Not every page may write there by itself.
    copyAddress(href);
  }
  dispatchToStore(createToast({ type: 'success', messageText: t('Copy Succ') }));
}

/** Where a link leads, and what can be done with it. */
function LinkInfo(popover: Popover) {
  const { href } = popover;
  const view = getEditorInstance()?.view;
  const canBecomeCard = !!view?.editable && !!pluginKeys.bookmark.get(view.state);
  const toCard = () => view?.dispatch(view.state.tr.setMeta(pluginKeys.bookmark, { type: 'create', href }));
  return (
    <div className={classes.info} role="toolbar" aria-label={t('Link')}>
      <button
        type="button"
        className={`${classes.button} ${classes.address}`}
        title={t('open link')}
        onClick={() => openLink(href)}
      >
        {href}
      </button>
      <button type="button" className={classes.button} onClick={() => copy(href)}>
        {t('LinkPopover.Copy')}
      </button>
      {view?.editable && (
        <>
          <button
            type="button"
            className={classes.button}
            onClick={() => dispatchToStore(showLinkEditPopover({ ...popover, modifyText: true }))}
          >
            {t('LinkPopover.Edit')}
          </button>
          <button type="button" className={classes.button} onClick={() => run('unlink')}>
            {t('LinkPopover.Remove')}
          </button>
        </>
      )}
      {canBecomeCard && (
        <button type="button" className={classes.button} onClick={toCard}>
          {t('LinkPopover.ConvertToBookmark')}
        </button>
      )}
    </div>
  );
}

/** The text that the form is about. Others may have written in it since the form was opened. */
function textNow(): string {
  const state = getEditorInstance()?.view.state;
  if (!state) return '';
  const { from, to } = linkAroundSelection(state) ?? state.selection;
  return state.doc.textBetween(from, to);
}

function LinkForm({ modifyText, text, href, displayMode }: Popover) {
  const [title, setTitle] = useState(text ?? '');
  const [url, setUrl] = useState(href ?? '');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    const isOwn = title !== (text ?? '');
    if (url.trim())
      run('createlink', { url: url.trim(), title: modifyText ? (isOwn ? title : textNow()) : '' });
  };
  return (
    <form
      className={form.form}
      style={{ width: 320 }}
      onSubmit={submit}
      aria-label={t(displayMode === 'edit' ? 'LinkPopover.Edit' : 'Add a link')}
    >
      {modifyText && (
        <label className={form.field}>
          {t('Text')}
          <input
            className={form.input}
            value={title}
            placeholder={t('Input text')}
            onChange={event => setTitle(event.target.value)}
          />
        </label>
      )}
      <label className={form.field}>
        {t('Link')}
        <input
          className={form.input}
          // biome-ignore lint/a11y/noAutofocus: the writer asked for the form to give an address.
          autoFocus
          value={url}
          placeholder={t('link placeholder')}
          inputMode="url"
          onChange={event => setUrl(event.target.value)}
        />
      </label>
      <div className={form.actions}>
        <button type="button" className={form.button} onClick={close}>
          {t('Cancel')}
        </button>
        <button type="submit" className={`${form.button} ${form.primary}`} disabled={!url.trim()}>
          {t('Confirm')}
        </button>
      </div>
    </form>
  );
}

/** The desktop's panel for the link at the selection: its address, or a form to make and change it. */
export function LinkPopover() {
  const popover = useStoreValue(popoverOf);
  const isMenuOpen = useStoreValue(state => state.insertMenu.show);
  const { displayMode, from, to, timestamp } = popover;
  const view = getEditorInstance()?.view;
  // The menu of new blocks opens in the same place, and has the keys.
  if (displayMode === 'hidden' || isMenuOpen || !view) return null;
  return (
    <FloatingPanel
      // The form is higher than what stood there: it finds its own place before its field takes the focus.
      key={`${displayMode}-${from}-${to}`}
      label={t('Link')}
      anchor={() => {
        // What has been written above since then has moved the selection, not these numbers.
        const { selection } = view.state;
        return displayMode === 'info'
          ? rangeRect(view, from, to)
          : rangeRect(view, selection.from, selection.to);
      }}
      context={view.dom}
      onClose={close}
      note={{ lives: noteLives, close: () => dispatchToStore(dismissLinkPopover()) }}
    >
      {displayMode === 'info' ? <LinkInfo {...popover} /> : <LinkForm key={timestamp} {...popover} />}
    </FloatingPanel>
  );
}
