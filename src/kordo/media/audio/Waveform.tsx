/*
 * Draws the peaks of a recording as bars, with a second copy in another colour as wide as the
 * share already played, and acts as the slider for seeking. Peaks become heights in barHeights and
 * then one path in outline, both worked out again when the peaks or the measured width change.
 * Clicks and arrow keys are turned into seconds for recording.moveTo, while a click on a mark goes
 * through marks.jumpTo. The coloured part follows recording.time.
 */
import { type MouseEvent, useEffect, useMemo, useRef, useState } from 'react';
import { rectInWindow } from '../../base/geometry/domGeometry';
import { kordoL10n } from '../../base/l10n/localizer';
import { storeSelectors } from '../../base/store/storeSelectors';
import { useStoreValue } from '../../base/store/useStoreValue';
import { formatAudioTime } from './formatAudioTime';
import type { AudioMarks } from './useAudioMarks';
import type { Recording } from './useRecording';

const audioWaveColors = {
  dark: { played: '#0DC78E', ahead: '#4C4C4C', background: '#262626', label: '#4D4D4D' },
  light: { played: '#BAE7D2', ahead: '#F2F6F5', background: '#FFFFFF', label: '#F2F6F5' },
};

const barWidth = 1.5;
/**
 * A bar and a gap of 2 take 3.5 pixels, so a width of 350 holds 100 bars.
 */
const step = barWidth + 2;
const height = 35;
const leastHeight = 3;
const arrowSteps: { readonly [key: string]: number } = { ArrowRight: 5, ArrowLeft: -5 };

/** Each bar is as high as the loudest of the peaks that it stands for. */
function barHeights(peaks: readonly number[], count: number): number[] {
  const loudest = Array.from({ length: count }, (_, bar) => {
    // Neighbouring bars share their borders, so no peak is skipped: 10 peaks in 4 bars split into
    // 0-1, 2-4, 5-6 and 7-9.
    const from = Math.floor((bar / count) * peaks.length);
    // At least one peak for each bar, or bars would be blank when there are fewer peaks than bars.
    // With 2 peaks in 4 bars each peak is drawn twice.
    const to = Math.max(from + 1, Math.floor(((bar + 1) / count) * peaks.length));
    return peaks.slice(from, to).reduce((most, peak) => Math.max(most, Math.abs(peak) || 0), 0);
  });
  // Silence gives 0, and dividing by 1 instead keeps the heights from becoming NaN. Otherwise the
  // loudest bar is 35 high, and a peak half as loud 17.5.
  const most = Math.max(...loudest) || 1;
  return loudest.map(peak => Math.max(leastHeight, (peak / most) * height));
}

/**
 * The round caps add half a bar's width at each end, so the line is drawn shorter by one width. A
 * bar 7.5 high starts at 14.5 and runs 6.0, which with its caps fills 13.75 to 21.25, centred on
 * 17.5.
 */
const outline = (heights: readonly number[]) =>
  heights
    .map(
      (tall, bar) =>
        `M${bar * step + 1} ${((height - tall + barWidth) / 2).toFixed(1)}v${(tall - barWidth).toFixed(1)}`,
    )
    .join('');

/** A recording as bars: those already played are coloured, a click goes to its place. */
export function Waveform({ recording, marks }: { recording: Recording; marks: AudioMarks }) {
  const { waveData, time, duration, ready } = recording;
  const colours = audioWaveColors[useStoreValue(storeSelectors.isDarkmodeEnabled) ? 'dark' : 'light'];
  const box = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  const [pointed, setPointed] = useState<number | null>(null);
  // Until the observer first reports, the width is 0 and there are no bars.
  useEffect(() => {
    const sizes = new ResizeObserver(([{ contentRect }]) => setWidth(Math.round(contentRect.width)));
    if (box.current) sizes.observe(box.current);
    return () => sizes.disconnect();
  }, []);
  const bars = useMemo(
    () => outline(barHeights(waveData ?? [], Math.floor(width / step))),
    [waveData, width],
  );

  const canSeek = ready && duration > 0;
  // An unknown length gives 0% instead of a division by zero, and a time past the end stays at the
  // right edge.
  const share = (seconds: number) => `${duration ? Math.min(seconds / duration, 1) * 100 : 0}%`;
  // The pointer's place is limited to the wave. At 175 pixels into a wave 700 wide, a recording of
  // 140 seconds gives 35.
  const timeAt = ({ currentTarget, clientX }: MouseEvent) => {
    const { left, width: whole } = rectInWindow(currentTarget);
    return Math.min(Math.max((clientX - left) / whole, 0), 1) * duration;
  };
  // The path isn't scaled, as the svg has no viewBox. A smaller width cuts it off, even in the
  // middle of a bar.
  const drawing = (colour: string, shown: string) => (
    <svg style={{ width: shown }} height={height} aria-hidden="true">
      <path d={bars} stroke={colour} strokeWidth={barWidth} strokeLinecap="round" />
    </svg>
  );
  return (
    <div
      ref={box}
      className="audio-wave"
      style={{ background: colours.background }}
      role="slider"
      tabIndex={0}
      aria-label={kordoL10n.t('audio position')}
      aria-valuemin={0}
      aria-valuemax={Math.round(duration)}
      aria-valuenow={Math.round(time)}
      aria-valuetext={formatAudioTime(time)}
      // Who drags along it means a place, and not the block.
      draggable
      onDragStart={event => event.preventDefault()}
      onPointerMove={event => event.pointerType === 'mouse' && setPointed(timeAt(event))}
      onPointerLeave={() => setPointed(null)}
      onClick={event => canSeek && recording.moveTo(timeAt(event))}
      onKeyDown={event => {
        if (!arrowSteps[event.key] || !ready) return;
        event.preventDefault();
        recording.moveTo(recording.now() + arrowSteps[event.key]);
      }}
    >
      {drawing(colours.ahead, '100%')}
      {drawing(colours.played, share(time))}
      {canSeek &&
        marks.list.map(({ time: start }) => (
          // biome-ignore lint/a11y: the keyboard reaches a mark through its row in the list.
          <span
            key={start}
            className={start === marks.currentRegion ? 'audio-region active' : 'audio-region'}
            style={{ left: share(start) }}
            onMouseEnter={() => marks.setHoverRegionTime(start)}
            onMouseLeave={() => marks.setHoverRegionTime(null)}
            onClick={event => {
              // Otherwise the click would also reach the wave, whose own handler would seek to the
              // pointer's place and not to the mark's exact time.
              event.stopPropagation();
              marks.jumpTo(start);
            }}
          />
        ))}
      {canSeek && pointed !== null && (
        <span className="audio-pointer" style={{ left: share(pointed) }}>
          <span style={{ background: colours.label }}>{formatAudioTime(pointed)}</span>
        </span>
      )}
    </div>
  );
}
