/*
 * Asks the store to apply a template and passes what comes back to the host. The applying flag
 * goes up before the request. After a success it comes down when the page is next visible again;
 * after a failure it comes down at once, together with an error message.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { isTablet } from '../../shell/deviceKind';
import type { GalleryContextValue } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { addMessage, updateApplying } from '../../shell/galleryState';
import { notifyHost, sendGalleryAnalytics } from '../../shell/hostBridge';
import type { TemplateType } from '../../store/catalogue/catalogueTypes';

interface ApplyFailure {
  /** Offline. */
  fast?: boolean;
  error?: { timeout?: boolean; errorMsg: string };
}

const tabletActions: Partial<Record<TemplateType, string>> = {
  SPACE: 'click_button_space_apply',
  NOTEBOOK: 'click_button_notebook',
};

/** Makes the template ready and hands it to the host, which makes a note, a notebook or a space of it. */
export async function applyTemplate(
  { config, store }: GalleryContextValue,
  templateId: number,
  type: TemplateType,
  isModal = false,
): Promise<void> {
  if (!store) return;
  if (config?.templates?.nux) sendGalleryAnalytics('nux_templates', 'click_template_apply', 'nux_journey');
  // A tablet has no action for NOTE, so `action` is undefined there and nothing is sent. Elsewhere
  // the name is built from the type: SPACE gives `apply_public_template_as_space`.
  const action = isTablet ? tabletActions[type] : `apply_public_template_as_${type.toLowerCase()}`;
  if (action) sendGalleryAnalytics(action, String(templateId));
  updateApplying(true, isModal);
  try {
    const template = await store.applyTemplate(templateId);
    notifyHost('applyTemplate', { template, type });
    // The host goes on to what it made. Who comes back to this page may apply another.
    const onReturn = () => {
      // The event also fires when the page is hidden. That one must not take the listener away, or
      // the flag would stay up on return.
      if (document.visibilityState !== 'visible') return;
      document.removeEventListener('visibilitychange', onReturn);
      updateApplying(false, isModal);
    };
    document.addEventListener('visibilitychange', onReturn);
  } catch (failure) {
    const { fast, error } = failure as ApplyFailure;
    getLogger('template.sync').warn('template not applied', errorText(failure));
    // A timeout brings its own text; other failures get a translated one.
    if (error?.timeout) addMessage('MessageLevel_ERROR', error.errorMsg);
    else addMessage('MessageLevel_ERROR', t(fast ? 'NoSearchResult.offLine' : 'Applying.failed'));
    updateApplying(false, isModal);
  }
}
