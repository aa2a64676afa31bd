/*
 * Gives a component a function that fetches a template from the store and passes it to the host
 * with the chosen type. The page and the preview each have their own applying flag in the
 * gallery's state and their own slot in `latest`. An application starts only while its flag is
 * down, and after the wait it goes on only if its symbol is still in the slot and the flag still
 * up.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { isTablet } from '../../gallery/deviceKind';
import { addMessage, updateApplyingStatus, updateModalApplyingStatus } from '../../gallery/galleryActions';
import { useGallery } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { galleryState } from '../../gallery/galleryState';
import { sendGalleryAnalytics, TemplateGalleryBridge } from '../../gallery/hostBridge';
import type { TemplateRecord, TemplateType } from '../../store/catalogue/catalogueTypes';
import { applyEvents } from './applyTypes';

interface ApplyFailure {
  /** Offline. */
  fast?: boolean;
  error?: { timeout?: boolean };
}

const log = getLogger('template.sync');

/** The page's application and the preview's, each the latest. Whoever closes the preview gives that up. */
const latest: { page?: symbol; preview?: symbol } = {};

/** The host goes on to what it made. Who comes back to this page may apply another. */
function onReturn(run: () => void): void {
  // Coming back can raise both events; one signal removes both listeners, so `run` is called once.
  const waiting = new AbortController();
  const { signal } = waiting;
  const look = () => {
    if (document.visibilityState !== 'visible') return;
    waiting.abort();
    run();
  };
  document.addEventListener('visibilitychange', look, { signal });
  window.addEventListener('focus', look, { signal });
}

/** Makes the template ready and hands it to the host, which makes a note, a notebook or a space of it. */
export function useApplyTemplate(record: TemplateRecord | undefined, isModal = false) {
  const { config, store } = useGallery();
  const setApplying = isModal ? updateModalApplyingStatus : updateApplyingStatus;
  const place = isModal ? 'preview' : 'page';
  // Reads the state at the time of the call, since a value taken while rendering would be stale
  // after the wait.
  const isApplying = () => {
    const { applyingStatus, modalApplyingStatus } = galleryState.getState().applying;
    return isModal ? modalApplyingStatus : applyingStatus;
  };
  return async (type: TemplateType): Promise<void> => {
    if (!store || !record || isApplying()) return;
    // The flag alone isn't enough: if it was lowered and a newer application raised it again, the
    // older one would take it for its own. A new symbol equals no other, even for the same
    // template.
    const own = Symbol();
    latest[place] = own;
    const isWanted = () => latest[place] === own && isApplying();
    if (config?.templates?.nux) sendGalleryAnalytics('nux_templates', 'click_template_apply', 'nux_journey');
    setApplying(true);
    // On a tablet `NOTE` has no event and sends none; elsewhere it sends
    // `apply_public_template_as_note`.
    const action = isTablet ? applyEvents[type] : `apply_public_template_as_${type.toLowerCase()}`;
    if (action) sendGalleryAnalytics(action, String(record.templateId));
    try {
      const template = await store.applyTemplate(record.templateId);
      // A result that came too late is dropped before the host hears of it, and the flag is left
      // alone, as it may belong to a newer application.
      if (!isWanted()) return;
      log.debug(`[APPLY AS ${record.templateType}]`, record.templateId);
      TemplateGalleryBridge.notify('applyTemplate', { template, type });
      // After success the flag stays up until the user returns, which holds off a second
      // application meanwhile.
      onReturn(() => isWanted() && setApplying(false));
    } catch (failure) {
      const { fast, error } = failure as ApplyFailure;
      log.warn('template not applied', errorText(failure));
      if (!isWanted()) return;
      // A timeout takes precedence over being offline. Any other failure gives no key, so it is
      // logged and the flag lowered without a message.
      const key = error?.timeout ? 'Applying.timeout' : fast && 'NoSearchResult.offLine';
      if (key) addMessage({ level: 'MessageLevel_ERROR', message: t(key) });
      setApplying(false);
    }
  };
}
