/*
 * Shows one form for two jobs, embedding a video and embedding a map, and the editor store decides
 * which of them is open. The typed address goes to insertVideo or insertMap, which turn it into a
 * player address or a card and hand that to an editor command. Their boolean answer comes back to
 * the form: true closes it and gives focus back to the editor, false keeps it open with an error
 * text. Closing goes through the store too.
 */
import { type FormEvent, useState } from 'react';
import form from '../../../common/ui/controls/form.module.css';
import { FloatingPanel } from '../../../common/ui/popover/FloatingPanel';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { noteLives } from '../../base/editor/noteLives';
import { selectionRect } from '../../base/geometry/selectionRect';
import { kordoL10n } from '../../base/l10n/localizer';
import { escapeHtml } from '../../base/page/domNodes';
import { dismissMapPopover, hideVideoPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import { mapCardOf, playerAddress } from './embedAddresses';

/**
 * The texts arrive already translated, so the form itself knows nothing of videos or maps.
 */
interface EmbedFormProps {
  title: string;
  hint: string;
  placeholder: string;
  confirm: string;
  invalid: string;
  /**
   * Only hides the popover; focus is returned by the form's own leave.
   */
  close: () => void;
  /** Answers whether the address leads to something that can be shown. */
  insert: (address: string) => boolean;
}

function EmbedForm({ title, hint, placeholder, confirm, invalid, close, insert }: EmbedFormProps) {
  const [address, setAddress] = useState('');
  const [isInvalid, setInvalid] = useState(false);
  // The panel is anchored to this view's selection, so without an editor nothing is drawn. The
  // state hooks stand above the early return because React needs the same hooks on each render.
  const view = getEditorInstance()?.view;
  if (!view) return null;
  const leave = () => {
    close();
    view.focus();
  };
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Closing only on true keeps a mistyped address in the field, where it can be corrected.
    if (insert(address)) leave();
    else setInvalid(true);
  };
  return (
    <FloatingPanel
      label={title}
      anchor={() => selectionRect(view)}
      context={view.dom}
      onClose={leave}
      note={{ lives: noteLives, close }}
    >
      <form className={form.form} style={{ width: 320 }} onSubmit={submit}>
        <h2 className={form.title}>{title}</h2>
        <input
          // biome-ignore lint/a11y/noAutofocus: the form was opened to give an address.
          autoFocus
          className={form.input}
          inputMode="url"
          aria-label={placeholder}
          aria-invalid={isInvalid}
          placeholder={placeholder}
          value={address}
          onChange={event => {
            setAddress(event.target.value);
            // The error was about the former text, so the first change brings the hint back.
            setInvalid(false);
          }}
        />
        {isInvalid ? (
          <p role="alert" className={form.error}>
            {invalid}
          </p>
        ) : (
          <p className={form.hint}>{hint}</p>
        )}
        <div className={form.actions}>
          <button type="button" className={form.button} onClick={leave}>
            {kordoL10n.t('Cancel')}
          </button>
          <button type="submit" className={`${form.button} ${form.primary}`} disabled={!address.trim()}>
            {confirm}
          </button>
        </div>
      </form>
    </FloatingPanel>
  );
}

function insertVideo(address: string): boolean {
  const player = playerAddress(address);
  if (!player) return false;
  // On a phone the command takes embedding code.
  const source = platform.getIsMobile() ? `<iframe src="${escapeHtml(player)}"></iframe>` : player;
  // A missing editor and a refusing command count as false, just like an address without a player,
  // and the form shows the same error for them.
  return !!getEditorInstance()?.execCommand('onlinevideo', source);
}

function insertMap(address: string): boolean {
  const card = mapCardOf(address);
  // The card is checked first because baiduMapCommand, run without a value, opens the map popover
  // and answers true, which the form would take for an inserted card.
  return !!card && !!getEditorInstance()?.execCommand('baidumap', card);
}

/** Asks for the address of a video, or of a place on the map. */
export function EmbedPopover() {
  const isVideo = useStoreValue(state => state.video.visible);
  const isMap = useStoreValue(state => state.mapPopover.show);
  const site = useStoreValue(state => state.video.videoType);
  // These three have a title and hint of their own: "bilibili" gives the key "videoPopover title
  // bilibili", another type the plain "videoPopover title".
  const ofSite = ['tencent', 'bilibili', 'sohu'].includes(site) ? ` ${site}` : '';
  const t = (key: string) => kordoL10n.t(key);
  // Should both flags be set, the video form wins and the map form shows once the video one is
  // closed.
  if (isVideo) {
    return (
      <EmbedForm
        title={t(`videoPopover title${ofSite}`)}
        hint={t(`videoPopover support${ofSite}`)}
        placeholder={t('videoPopover placeholder')}
        confirm={t('videoPopover insert')}
        invalid={t('videoPopover link invalid')}
        close={() => dispatchToStore(hideVideoPopover())}
        insert={insertVideo}
      />
    );
  }
  return (
    isMap && (
      <EmbedForm
        title={t('MapPopver.insertTitle')}
        hint={t('MapPopver.insertDescription')}
        placeholder={t('MapPopver.placeholder')}
        confirm={t('MapPopver.insertButtonText')}
        invalid={t('MapPopver.invalidBaiduMapUrl')}
        close={() => dispatchToStore(dismissMapPopover())}
        insert={insertMap}
      />
    )
  );
}
