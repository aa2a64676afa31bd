/*
 * Draws the status panel for a piece of work that is not finished, picking a not-started,
 * in-progress or failed face. The `status` prop decides whether the panel appears at all, while
 * the face comes from the statuses in the media store, so the two sources work side by side. A
 * failure caused by a used-up allowance replaces the retry button with a limit message. That fact
 * is remembered in state and handed to the edit button, which passes it on when the user starts
 * editing.
 */
import { useEffect, useState } from 'react';
import { AIErrorCode } from '../../common/ai/AIErrorCode';
import { useIsDark } from '../base/darkTheme';
import { ConvertStatus, type MediaStatus, type WorkStatus } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import { Banner } from './banners';
import { EditButton } from './EditButton';
import { limitMessage, overlayText } from './limitMessages';
import type { OverlayProps } from './overlayProps';
import classes from './overlays.module.css';

/**
 * Eight angles in steps of 45 degrees, 0 to 315, make the full circle of the spinner. The opacity
 * rises with the index, from 1/8 at 0 degrees to 1 at 315, which gives the fading tail.
 */
const spokes = Array.from({ length: 8 }, (_, i) => i * 45);

/** Which of its three faces the overlay shows: what went wrong is said before all else. */
function bannerCase(
  type: OverlayProps['type'],
  { convertStatus, polishStatus }: MediaStatus,
): WorkStatus | undefined {
  // Polishing builds on the transcript, so for `polish` either status counts; for `convert` the
  // polish status is ignored.
  const has = (status: WorkStatus) =>
    convertStatus === status || (type === 'polish' && polishStatus === status);
  // The order of the array is the priority. With `polish`, a conversion in progress and a polish
  // not yet started give IN_PROGRESS, as that is tried before NOT_START. When neither status
  // matches, the result is undefined and the panel holds no more than the edit button.
  return [ConvertStatus.FAIL, ConvertStatus.IN_PROGRESS, ConvertStatus.NOT_START].find(has);
}

/** As `StatusOverlay`, with a picture, for notes whose recording is a talk. */
export function BannerStatusOverlay(props: OverlayProps) {
  const { status, statusCode, type, showTrigger, retryAble = true, onRetry, contentClass } = props;
  const { mediaData } = useMediaState();
  const isDark = useIsDark();
  const record = mediaData?.status ?? {};
  const shown = bannerCase(type, record);
  // Running out of time is read from the stored conversion record, not from `statusCode`, so it is
  // found even when the overlay stands for the polish step.
  const isOutOfTime =
    record.convertStatus === ConvertStatus.FAIL && record.convertCode === AIErrorCode.EXCEED_VOICE_TIME;
  const isUsedUp = statusCode === AIErrorCode.EXCEED_REQUEST_LIMIT;
  // Lack of time wins over the request limit when both hold. Any other code becomes undefined,
  // which leads to the general failure text and a retry button.
  const code = isOutOfTime ? record.convertCode : isUsedUp ? statusCode : undefined;
  const limit = shown === ConvertStatus.FAIL ? limitMessage(code, record, contentClass) : undefined;
  // Once set, this stays true for as long as the component is mounted. A later change of face
  // clears `limit`, but the edit button still reports that the limit was met.
  const [wasLimited, setLimited] = useState(false);
  useEffect(() => {
    if (limit) setLimited(true);
  }, [limit]);
  // This return has to come after all the hooks, since React needs the same hooks in the same
  // order on each render.
  if (!status || status === ConvertStatus.FINISHED) return null;

  const isPolish = type === 'polish';
  return (
    <div className={classes.overlay} role="status">
      {shown === ConvertStatus.NOT_START && (
        <>
          <Banner kind={type} isDark={isDark} />
          {showTrigger && retryAble && (
            <button type="button" className={classes.button} onClick={onRetry}>
              {overlayText(
                record.convertStatus === ConvertStatus.NOT_START ? 'startTranscript' : 'startPolish',
              )}
            </button>
          )}
        </>
      )}
      {shown === ConvertStatus.IN_PROGRESS && (
        <>
          <h2>{overlayText('processingTitle')}</h2>
          <p>{overlayText('processingDesc')}</p>
          <button type="button" className={classes.button} disabled>
            <svg className={classes.spokes} width="16" height="16" viewBox="0 0 16 16" aria-hidden="true">
              {spokes.map((angle, i) => (
                <path
                  key={angle}
                  d="M8 1.500v3"
                  stroke="currentColor"
                  strokeWidth="1.500"
                  strokeLinecap="round"
                  opacity={(i + 1) / 8}
                  transform={`rotate(${angle} 8 8)`}
                />
              ))}
            </svg>
            {overlayText(isPolish ? 'processingSummary' : 'processingTranscript')}
          </button>
        </>
      )}
      {shown === ConvertStatus.FAIL && (
        <>
          <h2>{overlayText(isPolish ? 'summaryFailedTitle' : 'transcriptFailedTitle')}</h2>
          <p>{limit ?? overlayText(isPolish ? 'summaryFailed' : 'transcriptFailed')}</p>
          {!limit && (
            <button type="button" className={classes.button} onClick={onRetry}>
              {overlayText('retry')}
            </button>
          )}
        </>
      )}
      <EditButton {...props} isLimited={wasLimited} analytics="meetingNote" />
    </div>
  );
}
