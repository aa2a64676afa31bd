/*
 * Draws a copy button that writes `content` to the clipboard and then shows a brief toast. A
 * caller that passes `onCopy` takes over the whole action, and neither the clipboard nor the toast
 * is used. `isCopied` links the two halves: a successful write sets it, and the toast list's
 * cleanup callback clears it.
 */
import { type CSSProperties, useCallback, useState } from 'react';
import { getLogger } from '../../common/log/loggers';
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import { ToastList } from '../../common/ui/toast/ToastList';
import { translate } from '../texts/translate';
import { leaveKeys } from './leaveKeys';
import classes from './recording.module.css';

/**
 * In milliseconds; the toast gets it divided by 1000, thus 2.
 */
const shownFor = 2000;

interface CopyToastProps {
  message: string;
  show: boolean;
  onGone: () => void;
}

/** A short confirmation. */
const CopyToast = ({ message, show, onGone }: CopyToastProps) => {
  const toast = { id: 'copied', messageText: message, timeout: shownFor / 1000 };
  // The toast is hidden by passing an empty set. The key in the set matches the toast's own id,
  // and the two should be changed together.
  return <ToastList toasts={show ? { copied: toast } : {}} cleanup={onGone} />;
};

export interface CopyButtonProps {
  content: string;
  style?: CSSProperties;
  onCopy?: () => void;
}

export function CopyButton({ content, style, onCopy }: CopyButtonProps) {
  const [isCopied, setCopied] = useState(false);
  // The same for each rendering: the page renders all the time while a recording plays.
  const hideToast = useCallback(() => setCopied(false), []);
  const copy = async () => {
    if (onCopy) {
      // Returning here leaves any feedback to the caller.
      onCopy();
      return;
    }
    try {
      await navigator.clipboard.writeText(content);
    } catch (error) {
      // Just the error's name is logged. The return that follows keeps the success toast from
      // appearing after a failed write.
      getLogger('media').error('Failed to copy:', (error as Error).name);
      return;
    }
    // Reached after the write has been fulfilled. Copying again while the toast is showing leaves
    // the state as it is.
    setCopied(true);
  };
  return (
    <div className={classes.copyRow} style={style}>
      <button type="button" className={classes.copy} onMouseDown={leaveKeys} onClick={copy}>
        <Icon icon={commonIcons.copy} size={18} />
        {translate('components.copyButton.copyText')}
      </button>
      <CopyToast
        message={translate('components.copyButton.copySuccess')}
        show={isCopied}
        onGone={hideToast}
      />
    </div>
  );
}
