/*
 * Shows a line of text on the state of a piece of work, with an optional button and the edit
 * button below. `overlayContent` turns the props and the stored media status into text, button
 * label and limit flag, and the component lays these out. A limit that has been met is kept in
 * state, so that the edit button can still report it after the status moves on.
 */
import { useEffect, useState } from 'react';
import { ConvertStatus, type MediaStatus } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import { EditButton } from './EditButton';
import { isAudioNote, limitMessage, overlayText } from './limitMessages';
import type { OverlayProps } from './overlayProps';
import classes from './overlays.module.css';

/** The text and the button for a state of the work. */
function overlayContent(
  { status, statusCode, type, contentClass, showTrigger }: OverlayProps,
  record: MediaStatus | undefined,
): { text: string; button?: string; isLimited?: boolean } {
  // This word is a part of the text keys, so it has to match them. A `polish` job on an audio note
  // gives `Polish`, on other content `Summary`; for `convert` the content class plays no part.
  const work = type === 'convert' ? 'Transcript' : isAudioNote(contentClass) ? 'Polish' : 'Summary';
  // Without `showTrigger` there is no label, and without a label the component draws no button.
  const button = (key: string) => (showTrigger ? overlayText(key) : undefined);
  switch (status) {
    case ConvertStatus.NOT_START:
      return { text: overlayText(`notStarted${work}`), button: button(`start${work}`) };
    case ConvertStatus.IN_PROGRESS:
      return { text: overlayText(`processing${work}`) };
    case ConvertStatus.FAIL: {
      const limit = limitMessage(statusCode, record, contentClass);
      // No button is returned here: a limit message comes without the offer to retry.
      if (limit) return { text: limit, isLimited: true };
      // The failure keys begin in lower case, hence the conversion: `Summary` leads to
      // `summaryFailed`.
      return { text: overlayText(`${work.toLowerCase()}Failed`, [statusCode]), button: button('retry') };
    }
    default:
      return { text: '' };
  }
}

/** Says in place of a result how far the work on it is. */
export function StatusOverlay(props: OverlayProps) {
  const { status, retryAble = true, onRetry } = props;
  const { mediaData } = useMediaState();
  const [wasLimited, setLimited] = useState(false);
  const { text, button, isLimited } = overlayContent(props, mediaData?.status);
  // The flag is only ever set, never cleared, while the component is mounted. The effect stands
  // above the early return because hooks must run on each render.
  useEffect(() => {
    if (isLimited) setLimited(true);
  }, [isLimited]);
  if (!status || status === ConvertStatus.FINISHED) return null;
  return (
    <div className={classes.overlay}>
      <div className={classes.message} role="status">
        {status === ConvertStatus.IN_PROGRESS && <span className={classes.ring} />}
        <span>{text}</span>
      </div>
      {button && retryAble && (
        <button type="button" className={classes.textButton} onClick={onRetry}>
          {button}
        </button>
      )}
      <EditButton {...props} isLimited={wasLimited} />
    </div>
  );
}
