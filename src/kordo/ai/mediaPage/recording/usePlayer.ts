/*
 * Keeps the state of one audio element and offers the actions that drive it, with helpers that
 * turn time texts into seconds and back. The caller must put the returned ref and events on the
 * element: the actions work through the ref, and the events copy the element's time, length and
 * playing state into React state.
 */
import { useMemo, useRef, useState } from 'react';
import { getLogger } from '../../../../common/log/loggers';

/** Seconds of a time such as "1:15" or "1:02:03". */
export const secondsOf = (time: string): number =>
  time.split(':').reduce((seconds, part) => seconds * 60 + (Number.parseInt(part, 10) || 0), 0);

export function formatTime(seconds: number): string {
  // Fractions are cut off and negative times become 0. So 75.9 gives "01:15", while 3723 also gets
  // its hours and gives "01:02:03".
  const whole = Math.max(0, Math.floor(seconds));
  const parts = [Math.floor(whole / 60) % 60, whole % 60];
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600));
  return parts.map(part => String(part).padStart(2, '0')).join(':');
}

export type Player = ReturnType<typeof usePlayer>;

/** The recording that is being played. */
export function usePlayer() {
  const audio = useRef<HTMLAudioElement>(null);
  const [currentTime, setCurrentTime] = useState(0);
  const [duration, setDuration] = useState(0);
  const [isPlaying, setPlaying] = useState(false);
  // The actions read only the ref and the state setters, which stay the same between renders, so
  // they can be made once and keep their identity.
  const actions = useMemo(() => {
    const play = () => {
      audio.current?.play().catch((error: Error) => getLogger('media').error('播放出错:', error.name));
      setPlaying(true);
    };
    const moveTo = (seconds: number) => {
      const { current } = audio;
      if (!current) return;
      // The length is NaN until the metadata has loaded, so until then the end is 0 and a move
      // lands at the start.
      const end = Number.isFinite(current.duration) ? current.duration : 0;
      current.currentTime = Math.min(Math.max(seconds, 0), end);
      setCurrentTime(current.currentTime);
    };
    return {
      play,
      moveTo,
      pause() {
        audio.current?.pause();
        setPlaying(false);
      },
      moveBy: (seconds: number) => moveTo((audio.current?.currentTime ?? 0) + seconds),
      /** Plays from a time given as text. */
      seekTo(time: string) {
        if (!audio.current) return;
        audio.current.pause();
        moveTo(secondsOf(time));
        play();
      },
      setSpeed(speed: number) {
        if (audio.current) audio.current.playbackRate = speed;
      },
    };
  }, []);
  const events = {
    onTimeUpdate: () => setCurrentTime(audio.current?.currentTime ?? 0),
    // NaN becomes 0 here, but an infinite length passes through, so whoever displays it must allow
    // for that.
    onDurationChange: () => setDuration(audio.current?.duration || 0),
    onPlay: () => setPlaying(true),
    onPause: () => setPlaying(false),
    onEnded: () => setPlaying(false),
  };
  return { audio, events, currentTime, duration, isPlaying, ...actions };
}
