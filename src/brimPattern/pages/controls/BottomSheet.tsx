/*
 * Draws a sheet that slides over the page, with an optional mask and title bar. The parent owns
 * `isOpen`; Escape, the close button and, if allowed, the mask only call `onClose`. The children
 * stay mounted while the sheet is closed, so their state outlives it.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { isIOS } from '../../gallery/deviceKind';
import { t } from '../../gallery/galleryL10n';
import { classNames } from './classNames';
import { IconButton } from './GalleryButton';
import classes from './sheet.module.css';
import { useEscape } from './useEscape';

interface BottomSheetProps {
  isOpen: boolean;
  title?: string;
  onClose: () => void;
  isShowMask?: boolean;
  isShowTitle?: boolean;
  clickMaskCancel?: boolean;
  customerStyles?: { wrapper?: string; contentWrapper?: string; content?: string };
  children: ReactNode;
}

const slidingTime = 200;

export function BottomSheet(props: BottomSheetProps) {
  const {
    isOpen,
    title,
    onClose,
    isShowMask,
    isShowTitle = true,
    clickMaskCancel,
    customerStyles = {},
  } = props;
  const sheet = useRef<HTMLDivElement>(null);
  // A sheet that starts closed is hidden from the first render, with no slide.
  const [hasLeft, setLeft] = useState(!isOpen);
  useEscape(isOpen, onClose);
  useEffect(() => {
    if (isOpen) {
      setLeft(false);
      // The `tabIndex` of -1 lets a `div` take focus, and `preventScroll` keeps the browser from
      // scrolling to it.
      sheet.current?.focus({ preventScroll: true });
      return;
    }
    // For 200 ms after closing the sheet is neither `open` nor `hidden`. Opening it again in that
    // time clears the timer, which would otherwise mark an open sheet as gone.
    const timer = setTimeout(() => setLeft(true), slidingTime);
    return () => clearTimeout(timer);
  }, [isOpen]);

  return (
    <div className={classNames(isOpen ? classes.open : hasLeft && classes.hidden, customerStyles.wrapper)}>
      {isShowMask && (
        <div className={classes.mask} aria-hidden onClick={clickMaskCancel ? onClose : undefined} />
      )}
      <div
        ref={sheet}
        role="dialog"
        aria-label={title}
        tabIndex={-1}
        className={classNames(classes.sheet, isIOS && classes.ios, customerStyles.contentWrapper)}
      >
        {isShowTitle && (
          <header className={classes.header}>
            {title}
            <IconButton svg={commonIcons.close} label={t('Template.operator.close')} onClick={onClose} />
          </header>
        )}
        <div className={customerStyles.content}>{props.children}</div>
      </div>
    </div>
  );
}
