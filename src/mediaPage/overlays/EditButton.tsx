/*
 * Offers a pencil button that asks for confirmation and then starts editing. Whether the button
 * appears depends on the work status, on `startEditingAble` and, on Android, on a delay tied to
 * the count of viewport resizes in the media store. A click opens the dialog and records the
 * event; `onStartEditing` runs after the user confirms, with the `isLimited` value given by the
 * overlay.
 */
import { useEffect, useState } from 'react';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import { ConvertStatus } from '../base/mediaRecords';
import { useMediaState } from '../base/mediaStore';
import { mediaAnalytics } from '../texts/mediaAnalytics';
import { ConfirmDialog } from './ConfirmDialog';
import { isAudioNote, overlayText } from './limitMessages';
import type { OverlayProps } from './overlayProps';
import classes from './overlays.module.css';

const firstDelay = 3000;
const delayAfterResize = 1000;

/** An Android page is resized while it opens: the button waits until that is over. */
function useEditButton(isPossible: boolean): boolean {
  const { client, viewPortResizeCount } = useMediaState();
  const [isDue, setDue] = useState(false);
  const isAndroid = client === 'android';
  // Counts of 0 and 1 both become 0, so the first resize neither restarts the timer nor shortens
  // the wait.
  const resizes = viewPortResizeCount >= 2 ? viewPortResizeCount : 0;
  useEffect(() => {
    if (!isPossible || !isAndroid) {
      // Other clients follow `isPossible` without delay. On Android this line runs just when the
      // button is not possible and resets the state, so the next time it becomes possible the wait
      // starts afresh.
      setDue(isPossible);
      return;
    }
    // A new resize count clears the old timer and starts another. If the second resize comes 500
    // ms after the start, the 3000 ms timer is dropped and the button is due at 1500 ms, unless a
    // further resize comes first.
    const timer = setTimeout(() => setDue(true), resizes ? delayAfterResize : firstDelay);
    return () => clearTimeout(timer);
  }, [isPossible, isAndroid, resizes]);
  // Testing `isPossible` again hides the button in the very render where it turns false, before
  // the effect has reset `isDue`.
  return isPossible && isDue;
}

/** Leads from the overlay to the note itself, which gives up the rest of the service's work. */
export function EditButton({
  isLimited,
  analytics,
  ...props
}: OverlayProps & { isLimited: boolean; analytics?: keyof typeof mediaAnalytics }) {
  const { status, startEditingAble = true, contentClass, onStartEditing } = props;
  const [isAsking, ask] = useState(false);
  const isShown = useEditButton(status !== ConvertStatus.IN_PROGRESS && startEditingAble);
  const open = () => {
    // The dialog opens first and the analytics call is fenced in, so a failure there is logged and
    // does not stop the user.
    ask(true);
    try {
      mediaAnalytics[analytics ?? (isAudioNote(contentClass) ? 'audioNote' : 'meetingNote')].editClick();
    } catch (error) {
      getLogger('media').error('editClick:', errorText(error));
    }
  };
  // The dialog stands outside the condition on `isShown`: a question already open stays open when
  // the button goes away.
  return (
    <>
      {isShown && (
        <button type="button" className={classes.edit} aria-label={overlayText('edit')} onClick={open}>
          <Icon icon={commonIcons.pencil} size={24} />
        </button>
      )}
      <ConfirmDialog
        open={isAsking}
        onOpenChange={ask}
        onConfirm={() => onStartEditing(isLimited)}
        title={props.dialogTitle ?? ''}
        description={props.dialogDescription ?? ''}
        confirmText={props.dialogConfirmText}
        cancelText={props.dialogCancelText}
      />
    </>
  );
}
