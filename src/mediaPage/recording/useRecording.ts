import { useCallback, useState } from 'react';
import { usePlayback } from '../../common/ui/player/usePlayback';

/** Seconds of a time such as "1:15" or "1:02:03". */
export const secondsOf = (time: string): number =>
  time.split(':').reduce((seconds, part) => seconds * 60 + (Number.parseInt(part, 10) || 0), 0);

export function formatTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds));
  const parts = [Math.floor(whole / 60) % 60, whole % 60];
  if (whole >= 3600) parts.unshift(Math.floor(whole / 3600));
  return parts.map(part => String(part).padStart(2, '0')).join(':');
}

export type Recording = ReturnType<typeof useRecording>;

/** The recording that the player and the transcript share. `attach` takes its audio element. */
export function useRecording() {
  const [audio, attach] = useState<HTMLAudioElement | null>(null);
  const playback = usePlayback(audio);
  const { pause, moveTo, play } = playback;
  return {
    ...playback,
    attach,
    /** Plays from a time given as text. */
    seekTo: useCallback(
      (time: string) => {
        pause();
        moveTo(secondsOf(time));
        play();
      },
      [pause, moveTo, play],
    ),
    setSpeed(speed: number) {
      // Another source would begin at the default speed.
      if (audio) Object.assign(audio, { playbackRate: speed, defaultPlaybackRate: speed });
    },
  };
}
