import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { t } from '../../gallery/galleryL10n';
import { Spinner } from './LoadingView';
import classes from './loading.module.css';

interface InfiniteScrollProps {
  /** The element that scrolls, if not the page's own. */
  target?: HTMLElement;
  /** Loads more, and says when it has. */
  callback?: (done: () => void) => void;
  /** How far below the window the end already counts as seen. */
  triggerTop?: number;
  /** There is no more. */
  deactive?: boolean;
  customerAnchor?: ReactNode;
  customerWrapperStyle?: string;
  children: ReactNode;
}

/** Asks for more when the end of its content comes into view. */
export function InfiniteScroll(props: InfiniteScrollProps) {
  const {
    target,
    callback,
    triggerTop = 0,
    deactive,
    customerAnchor,
    customerWrapperStyle,
    children,
  } = props;
  const wrapper = useRef<HTMLDivElement>(null);
  const anchor = useRef<HTMLDivElement>(null);
  // Scroll events follow each other faster than drawings do.
  const running = useRef(false);
  const [isLoading, setLoading] = useState(false);

  const check = useEffectEvent(() => {
    if (running.current || !callback || deactive || !anchor.current) return;
    const { top, bottom, height } = anchor.current.getBoundingClientRect();
    if (height === 0 || top < 0 || bottom > innerHeight + triggerTop) return;
    running.current = true;
    setLoading(true);
    callback(() => {
      setTimeout(() => {
        running.current = false;
        setLoading(false);
      }, 200);
    });
  });
  useEffect(() => {
    const scroller = target ?? document.getElementById('scrollWrapper') ?? wrapper.current!;
    const look = () => check();
    scroller.addEventListener('scroll', look);
    window.addEventListener('resize', look);
    return () => {
      scroller.removeEventListener('scroll', look);
      window.removeEventListener('resize', look);
    };
  }, [target]);
  // A list that doesn't fill the window is never scrolled.
  useEffect(() => check());

  return (
    <div ref={wrapper} className={customerWrapperStyle}>
      {children}
      <div ref={anchor} className={classes.anchor}>
        {customerAnchor ?? (deactive ? t('Documents.end') : isLoading && <Spinner />)}
      </div>
    </div>
  );
}
