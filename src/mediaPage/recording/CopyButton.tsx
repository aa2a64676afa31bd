import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { getLogger } from '../../common/log/loggers';
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import { translate } from '../texts/translate';
import classes from './recording.module.css';

const shownFor = 2000;

/** A short confirmation. */
const CopyToast = ({ message, show }: { message: string; show: boolean }) =>
  show && (
    <div className={classes.toast} role="status">
      {message}
    </div>
  );

export interface CopyButtonProps {
  content: string;
  style?: CSSProperties;
  onCopy?: () => void;
}

export function CopyButton({ content, style, onCopy }: CopyButtonProps) {
  const [isCopied, setCopied] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  const copy = async () => {
    if (onCopy) {
      onCopy();
      return;
    }
    try {
      await navigator.clipboard.writeText(content);
    } catch (error) {
      getLogger('media').error('Failed to copy:', (error as Error).name);
      return;
    }
    clearTimeout(timer.current);
    setCopied(true);
    timer.current = setTimeout(() => setCopied(false), shownFor);
  };
  return (
    <div className={classes.copyRow} style={style}>
      <button type="button" className={classes.copy} onClick={copy}>
        <Icon icon={commonIcons.copy} size={18} />
        {translate('components.copyButton.copyText')}
      </button>
      <CopyToast message={translate('components.copyButton.copySuccess')} show={isCopied} />
    </div>
  );
}
