import { useEffect, useState } from 'react';
import { toastIcons } from '../../../common/ui/toast/toastIcons';
import { removeMessage } from '../../base/galleryActions';
import { t } from '../../base/galleryL10n';
import { type GalleryMessage, useGalleryState } from '../../base/galleryState';
import { SpriteIcon } from '../../looks/SpriteIcon';
import { classNames } from '../controls/classNames';
import classes from './layers.module.css';

/** Seconds. */
const displayDuration = 4;
const displayDelay = 200;

function Toast({ level, message, children, undoAction }: GalleryMessage) {
  const isError = level === 'MessageLevel_ERROR';
  return (
    <div className={classNames(classes.toast, isError && classes.error)}>
      <SpriteIcon id="TOAST_ICON" svg={isError ? toastIcons.error : toastIcons.success} />
      <span>
        {message} {children}
      </span>
      {undoAction && (
        <button type="button" tabIndex={-1} onClick={undoAction}>
          {t('Message.messageContent.undoButton')}
        </button>
      )}
    </div>
  );
}

/** The page's messages, one at a time. */
export function ToastQueue() {
  const first = useGalleryState(({ message }) => message.messages.at(0));
  const [currentMessage, setCurrentMessage] = useState<GalleryMessage>();
  useEffect(() => {
    if (!first) return;
    let timer = setTimeout(() => {
      setCurrentMessage(first);
      if (first.autoDismiss !== false) timer = setTimeout(() => removeMessage(first), displayDuration * 1000);
    }, displayDelay);
    return () => clearTimeout(timer);
  }, [first]);
  return (
    <div className={classes.toasts} role="alert">
      {first && first === currentMessage && <Toast {...first} />}
    </div>
  );
}
