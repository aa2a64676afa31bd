/*
 * Holds the text helpers shared by the overlays: key lookup, the test for audio notes and the
 * choice of limit message.
 */
import { AIErrorCode } from '../../common/ai/AIErrorCode';
import { MediaContentClass, type MediaStatus } from '../base/mediaRecords';
import { translate } from '../texts/translate';

export const overlayText = (key: string, params?: readonly unknown[]) =>
  translate(`components.statusOverlay.${key}`, params);

export const isAudioNote = (contentClass: string | undefined) =>
  contentClass === MediaContentClass.SIMPLE_NOTE;

/** What tells the user that the account is used up; nothing for any other failure. */
export function limitMessage(
  code: number | undefined,
  status: MediaStatus | undefined,
  contentClass: string | undefined,
): string | undefined {
  if (code === AIErrorCode.EXCEED_REQUEST_LIMIT) return overlayText('countLimit', [contentClass]);
  // An undefined code ends here too. Callers take the undefined result as the sign to show their
  // general failure text.
  if (code !== AIErrorCode.EXCEED_VOICE_TIME) return;
  // The defaults cover a missing record as well as missing fields, so the message always has two
  // durations to fill in.
  const { remainingDuration = '0:00', audioDuration = '0:00' } = status ?? {};
  return overlayText('durationLimit', [remainingDuration, audioDuration, contentClass]);
}
