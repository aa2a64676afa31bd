/*
 * Builds the functions that report clicks to the host's analytics channel. Each is bound to a
 * category and an action at load, but reads the user and the work's status from the store when
 * called.
 */
import { AIErrorCode } from '../../common/ai/AIErrorCode';
import { notifyHost } from '../base/hostChannels';
import { mediaState } from '../base/mediaStore';

const labels: { readonly [category: string]: string } = {
  qz_ai_audio_detail: 'ai_transcriptions_audio',
  qz_ai_meeting_detail: 'ai_transcriptions_meeting',
};

function labelOf(category: string): string {
  // A category without an entry is still reported, with an empty label.
  if (!Object.hasOwn(labels, category)) return '';
  const { convertCode, polishCode } = mediaState().mediaData?.status ?? {};
  const isLimit = [convertCode, polishCode].includes(AIErrorCode.EXCEED_REQUEST_LIMIT);
  return labels[category] + (isLimit ? '' : '_insufficientmin');
}

const event =
  (category: string, action: string) =>
  (more: object = {}): void => {
    const { userId, serviceLevel } = mediaState();
    const user = { user_id: userId, user_level: serviceLevel };
    // What comes later wins: `more` may replace the action or the user's fields, but not category
    // or label.
    notifyHost('analytics', { action, ...user, ...more, category, label: labelOf(category) });
  };

/** What the page reports of its use, one event at a time. */
export const mediaAnalytics = {
  audioNote: {
    clickOriginal: event('qz_ai_audio_detail', 'sourcetext_click'),
    editClick: event('qz_ai_audio_detail', 'edit_click'),
  },
  meetingNote: { editClick: event('qz_ai_meeting_detail', 'edit_click') },
};
