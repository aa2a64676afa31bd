import { type PointerEvent, useEffect, useRef, useState } from 'react';
import { formatAudioTime } from './formatAudioTime';

export const audioWaveColors = {
  dark: { played: '#0DC78E', ahead: '#4C4C4C' },
  light: { played: '#BAE7D2', ahead: '#F2F6F5' },
};

const bar = 1.5;
const gap = 2;
const height = 35;

interface WaveformProps {
  /** Heights from 0 to 1 (or below, mirrored); without them the bars are flat. */
  peaks: readonly number[] | null | undefined;
  /** How much of the recording has been played, 0 to 1. */
  progress: number;
  duration: number;
  marks: readonly { time: number }[];
  activeMark: number | null;
  dark: boolean;
  onSeek: (fraction: number) => void;
  /** The number of bars that fit, in device pixels. */
  onWidth: (width: number) => void;
}

/** A recording as bars: those already played are coloured, a click goes to its place. */
export function Waveform(props: WaveformProps) {
  const { peaks, progress, duration, marks, activeMark, dark, onSeek, onWidth } = props;
  const canvas = useRef<HTMLCanvasElement>(null);
  const [width, setWidth] = useState(0);
  const [pointed, setPointed] = useState<number | null>(null);
  const tell = useRef(onWidth);
  tell.current = onWidth;

  useEffect(() => {
    const element = canvas.current?.parentElement;
    if (!element) return;
    const sizes = new ResizeObserver(() => setWidth(element.clientWidth));
    sizes.observe(element);
    return () => sizes.disconnect();
  }, []);
  useEffect(() => {
    if (width) tell.current(Math.round(width * devicePixelRatio));
  }, [width]);

  useEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !width) return;
    context.setTransform(devicePixelRatio, 0, 0, devicePixelRatio, 0, 0);
    context.clearRect(0, 0, width, height);
    const colours = audioWaveColors[dark ? 'dark' : 'light'];
    const count = Math.floor(width / (bar + gap));
    const most = Math.max(...(peaks ?? []).map(Math.abs), 0) || 1;
    for (let i = 0; i < count; i++) {
      const peak = peaks?.length ? Math.abs(peaks[Math.floor((i / count) * peaks.length)]) / most : 0;
      const tall = Math.max(3, peak * height);
      context.fillStyle = i / count < progress ? colours.played : colours.ahead;
      context.beginPath();
      context.roundRect(i * (bar + gap), (height - tall) / 2, bar, tall, 1);
      context.fill();
    }
  }, [peaks, progress, width, dark]);

  const fractionAt = ({ currentTarget, clientX }: PointerEvent) => {
    const { left, width: whole } = currentTarget.getBoundingClientRect();
    return Math.min(Math.max((clientX - left) / whole, 0), 1);
  };
  return (
    <div
      className="audio-wave"
      role="slider"
      tabIndex={0}
      aria-valuemin={0}
      aria-valuemax={Math.round(duration)}
      aria-valuenow={Math.round(progress * duration)}
      aria-valuetext={formatAudioTime(progress * duration)}
      onPointerMove={event => setPointed(fractionAt(event))}
      onPointerLeave={() => setPointed(null)}
      onPointerUp={event => onSeek(fractionAt(event))}
      onKeyDown={event => {
        const step = { ArrowRight: 5, ArrowLeft: -5 }[event.key];
        if (!step || !duration) return;
        event.stopPropagation();
        onSeek(Math.min(Math.max(progress + step / duration, 0), 1));
      }}
    >
      <canvas
        ref={canvas}
        width={width * devicePixelRatio}
        height={height * devicePixelRatio}
        style={{ width, height }}
      />
      {duration > 0 &&
        marks.map(({ time }) => (
          <span
            key={time}
            className={time === activeMark ? 'audio-region active' : 'audio-region'}
            style={{ left: `${(time / duration) * 100}%` }}
          />
        ))}
      {pointed !== null && duration > 0 && (
        <span className="audio-pointer" style={{ left: `${pointed * 100}%` }}>
          <span>{formatAudioTime(pointed * duration)}</span>
        </span>
      )}
    </div>
  );
}
