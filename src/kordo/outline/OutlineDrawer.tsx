import {
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { shownPart } from '../../common/dom/shownPart';
import { HostNotifier } from '../base/host/hostNotifier';
import { preventFlings } from '../base/page/preventFlings';
import { editorStore } from '../base/store/editorStore';
import { useShownPart } from '../base/widgets/sheet/useShownPart';
import { DragSpeedTracker } from './DragSpeedTracker';

const slideTime = 500;
const snapTime = 100;
/** What stays of the drawer when it is dragged down, and below which it closes when let go. */
const leastShown = 40;
const closingHeight = 200;
/** In pixels per millisecond. */
const flickDown = 0.35;
const flickUp = -0.25;

/** What the host's own bars cover of the page. */
const topOffset = () => editorStore.getState().editorInfo.paddingTop ?? 0;
/** In a frame, what is seen of the page. All heights of the drawer are counted from its top. */
const shownHeight = () => shownPart()?.height ?? window.innerHeight;
const minTop = () => Math.max(Math.min(100, shownHeight() / 2), topOffset());

interface OutlineDrawerProps {
  show: boolean;
  label: string;
  defaultTop: (height: number) => number;
  /** It has slid out of the window. */
  close: () => void;
  /** Its element of class `drawer-list` scrolls; the rest drags the drawer. */
  children: (drawerTop: number) => ReactNode;
}

function OpenDrawer({ show, label, defaultTop, close, children }: OutlineDrawerProps) {
  const panel = useRef<HTMLDivElement>(null);
  // Null while it is below the window.
  const [{ panelTop, time }, setPlace] = useState<{ panelTop: number | null; time: number }>({
    panelTop: null,
    time: 0,
  });
  const moveTo = (top: number | null, duration: number) => setPlace({ panelTop: top, time: duration });
  const [isLeaving, setLeaving] = useState(false);
  const place = useShownPart();
  const drag = useRef<{ touchOffset: number; speed: DragSpeedTracker }>(undefined);

  const opened = useEffectEvent(() => {
    HostNotifier.send('menuShow');
    (document.activeElement as HTMLElement | null)?.blur();
    if (window.scrollY < topOffset()) window.scrollTo({ top: topOffset(), behavior: 'smooth' });
    // Laid out where it stands, so that the way from there is seen.
    panel.current?.getBoundingClientRect();
    moveTo(Math.max(defaultTop(shownHeight()), minTop()), slideTime);
  });
  const closed = useEffectEvent(() => {
    close();
    HostNotifier.send('menuHide');
  });
  const isOpen = show && !isLeaving;
  useLayoutEffect(() => {
    if (isOpen) return opened();
    setPlace({ panelTop: null, time: slideTime });
    const timer = setTimeout(() => closed(), slideTime);
    return () => clearTimeout(timer);
  }, [isOpen]);

  useEffect(() => {
    const { documentElement, body } = document;
    documentElement.classList.add('no-scroll');
    return () => {
      documentElement.classList.remove('no-scroll');
      body.style.paddingBottom = '';
    };
  }, []);
  // The note's last headings can be scrolled above the drawer. Not while it is dragged: that lays the note out.
  useEffect(() => {
    // In a frame the page around it scrolls.
    if (time && !shownPart())
      document.body.style.paddingBottom = panelTop === null ? '' : `calc(100vh - ${panelTop}px)`;
  }, [panelTop, time]);

  // A phone that is turned is lower than where the drawer began, which would hold the note from out of sight. And it
  // is higher once the keyboard has gone, which makes room for the drawer.
  const wasDragged = useRef(false);
  const stayInSight = useEffectEvent(() => {
    if (panelTop === null) return;
    const lowest = Math.max(shownHeight() - closingHeight, minTop());
    const wanted = wasDragged.current ? panelTop : Math.max(defaultTop(shownHeight()), minTop());
    if (panelTop !== Math.min(wanted, lowest)) moveTo(Math.min(wanted, lowest), snapTime);
  });
  useEffect(() => {
    const follow = () => stayInSight();
    window.addEventListener('resize', follow);
    return () => window.removeEventListener('resize', follow);
  }, []);

  const start = (event: PointerEvent<HTMLElement>) => {
    if ((event.target as Element).closest('.drawer-list, button') || !isOpen) return;
    const top = event.currentTarget.getBoundingClientRect().top - (shownPart()?.top ?? 0);
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { touchOffset: top - event.clientY, speed: new DragSpeedTracker() };
    wasDragged.current = true;
    moveTo(top, 0);
  };
  const topAt = ({ clientY }: PointerEvent, touchOffset: number) =>
    Math.max(Math.min(shownHeight() - leastShown, clientY + touchOffset), minTop());
  const move = (event: PointerEvent) => {
    if (!drag.current || !isOpen) return;
    const top = topAt(event, drag.current.touchOffset);
    drag.current.speed.update(top, event.timeStamp);
    moveTo(top, 0);
  };
  const end = (event: PointerEvent) => {
    const ended = drag.current;
    drag.current = undefined;
    if (!ended || panelTop === null) return;
    const top = event.type === 'pointerup' ? topAt(event, ended.touchOffset) : panelTop;
    const speed = ended.speed.getSpeed();
    const isListAtTop = !panel.current?.querySelector('.drawer-list')?.scrollTop;
    if ((speed >= flickDown && isListAtTop) || (speed > 0 && shownHeight() - top < closingHeight))
      setLeaving(true);
    else moveTo(speed < flickUp ? minTop() : top, snapTime);
  };

  const [restingTop, setRestingTop] = useState(0);
  if (panelTop !== null && panelTop !== restingTop) setRestingTop(panelTop);
  return (
    // biome-ignore lint/a11y: the host's own button closes it, too.
    <div
      className="outline-drawer"
      style={place}
      onClick={({ target, currentTarget }) => target === currentTarget && setLeaving(true)}
    >
      <div
        ref={panel}
        className="drawer-panel"
        role="dialog"
        aria-label={label}
        style={{
          transform: `translateY(${panelTop === null ? '110%' : `${panelTop}px`})`,
          transitionDuration: `${time}ms`,
        }}
        onPointerDown={start}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={end}
        onMouseDown={event => event.preventDefault()}
      >
        <div ref={preventFlings} className="drawer-grab" />
        <div className="drawer-content" style={{ height: `calc(100% - 38px - ${restingTop}px)` }}>
          {children(restingTop)}
        </div>
      </div>
    </div>
  );
}

/** Rises over the lower part of a phone's screen, follows the finger, and stays where it is let go. */
export function OutlineDrawer(props: OutlineDrawerProps) {
  const [isThere, setThere] = useState(false);
  if (props.show && !isThere) setThere(true);
  const close = () => {
    props.close();
    setThere(false);
  };
  return isThere && createPortal(<OpenDrawer {...props} close={close} />, document.body);
}
