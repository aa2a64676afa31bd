/*
 * Shows banners in a scrolling track with a dot for each. The scroll position is the source of
 * truth: the timer, the dots and a finished drag only scroll the track, and its scroll event then
 * works out the current page. The outer component measures the window and starts the track afresh
 * when the layout changes between wide and narrow.
 */
import { type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { debounce } from '../../../common/timing/debounce';
import { t } from '../../gallery/galleryL10n';
import type { Banner } from '../../store/catalogue/catalogueTypes';
import { asThumbnail } from '../cards/Thumbnail';
import { classNames } from '../controls/classNames';
import { FetchedImage } from '../controls/FetchedImage';
import classes from './banners.module.css';

interface BannerCarouselProps {
  banners?: Banner[];
  /** `position` counts from 1. */
  handleBannerClick: (value: string, type: number, position: number) => void;
}

const autoplayDelay = 3000;
/**
 * A width of 480 still counts as narrow, 481 as wide.
 */
const isWideNow = () => document.documentElement.clientWidth > 480;
/**
 * The furthest the track can scroll; 0 when everything fits.
 */
const rangeOf = ({ scrollWidth, clientWidth }: Element) => scrollWidth - clientWidth;

/** A row that scrolls, as a finger expects; a mouse drags it. Its pages divide the way evenly. */
function Carousel({
  banners,
  handleBannerClick,
  isWide,
}: Required<BannerCarouselProps> & { isWide: boolean }) {
  const track = useRef<HTMLDivElement>(null);
  // Set from a mouse press until its release. It stays undefined for touch, where the browser does
  // the scrolling.
  const drag = useRef<{ x: number; left: number; hasMoved: boolean }>(undefined);
  const [page, setPage] = useState(0);
  const [isHeld, setHeld] = useState(false);
  const last = banners.length - 1;

  // Spreads the pages evenly over the scroll range: with 5 banners and a range of 1200, page 2
  // lies at 1200 * 2 / 4 = 600. In reverse, a position of 700 gives 2.33, rounded to page 2. A
  // single banner makes `last` 0, hence the divisor of 1.
  const goTo = (next: number) =>
    track.current?.scrollTo({ left: (rangeOf(track.current) * next) / (last || 1), behavior: 'smooth' });
  // Reads the current page when the timer fires, and goes from the last page back to the first.
  const advance = useEffectEvent(() => goTo(page < last ? page + 1 : 0));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page has its full time.
  useEffect(() => {
    // Banners advance by themselves only in the narrow layout, and not while a pointer is
    // captured.
    if (isWide || isHeld) return;
    const timer = setInterval(() => advance(), autoplayDelay);
    return () => clearInterval(timer);
  }, [isWide, isHeld, page]);

  const onPointerMove = ({ clientX, buttons, pointerId, currentTarget }: PointerEvent) => {
    const held = drag.current;
    // A mouse that moves less than 5 pixels is still clicking, not dragging. Once the drag has
    // begun the threshold no longer applies, so it can return to its start.
    if (!held || buttons !== 1 || (!held.hasMoved && Math.abs(clientX - held.x) < 5)) return;
    // Capturing keeps the moves coming when the mouse leaves the track, and also sets the held
    // state that pauses the timer.
    if (!held.hasMoved) currentTarget.setPointerCapture(pointerId);
    held.hasMoved = true;
    // Snapping would pull it back with every step.
    track.current!.style.scrollSnapType = 'none';
    currentTarget.scrollLeft = held.left - (clientX - held.x);
  };
  // Runs on pointer up and again when the capture is lost. Clearing the drag at the end keeps the
  // second run from scrolling again.
  const onRelease = () => {
    setHeld(false);
    // Snapping is off after a drag, so the narrow track is brought to the nearest page here.
    if (!isWide && drag.current?.hasMoved) goTo(page);
    drag.current = undefined;
  };

  return (
    <section className={classNames(classes.carousel, isWide ? classes.wide : classes.narrow)}>
      <div
        ref={track}
        className={classes.track}
        onScroll={({ currentTarget }) =>
          setPage(Math.round((currentTarget.scrollLeft / (rangeOf(currentTarget) || 1)) * last))
        }
        onPointerDown={({ pointerType, clientX, currentTarget }) => {
          // A press that isn't from a mouse drops the inline style a drag left behind, so the
          // stylesheet's snapping applies again.
          if (pointerType === 'mouse')
            drag.current = { x: clientX, left: currentTarget.scrollLeft, hasMoved: false };
          else currentTarget.style.scrollSnapType = '';
        }}
        onPointerMove={onPointerMove}
        onPointerUp={onRelease}
        onLostPointerCapture={onRelease}
        onGotPointerCapture={() => setHeld(true)}
      >
        {banners.map(({ bannerimage, value, type }, index) => (
          <button
            key={`${bannerimage} ${value}`}
            type="button"
            aria-label={t('Banner.label', { NUMBER: index + 1 })}
            onClick={() => handleBannerClick(value, type, index + 1)}
          >
            <FetchedImage src={asThumbnail(bannerimage)} alt="" />
          </button>
        ))}
      </div>
      <div className={classes.dots}>
        {banners.map(({ bannerimage, value }, index) => (
          <button
            key={`${bannerimage} ${value}`}
            type="button"
            aria-label={t('Banner.goTo', { NUMBER: index + 1 })}
            className={classes.dot}
            aria-current={index === page}
            onClick={() => goTo(index)}
          />
        ))}
      </div>
    </section>
  );
}

/** Several banners at once where there is room, else one after the other. */
export function BannerCarousel({ banners, handleBannerClick }: BannerCarouselProps) {
  const [isWide, setWide] = useState(isWideNow);
  useEffect(() => {
    // The leading call reacts to the first resize at once; the later one catches the final size.
    const measure = debounce(() => setWide(isWideNow()), 200, { leading: true });
    window.addEventListener('resize', measure);
    return () => {
      // A pending measurement would otherwise still run after the component is gone.
      measure.cancel();
      window.removeEventListener('resize', measure);
    };
  }, []);
  if (!banners?.length) return null;
  // The changed key remounts the track, so page, drag and scroll position don't carry over between
  // layouts.
  return <Carousel key={String(isWide)} {...{ banners, handleBannerClick, isWide }} />;
}
