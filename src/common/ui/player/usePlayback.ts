import { useEffect, useMemo, useState } from 'react';
import { getLogger } from '../../log/loggers';

const events = 'loadedmetadata durationchange play pause ended seeking error emptied'.split(' ');
/** How often the running time is shown anew, in milliseconds. */
const tick = 100;

const stateOf = (audio: HTMLAudioElement | null) => ({
  time: audio?.currentTime ?? 0,
  /** 0 until it is known; some recordings never tell. */
  duration: audio && Number.isFinite(audio.duration) ? audio.duration : 0,
  hasMetadata: audio !== null && audio.readyState >= audio.HAVE_METADATA,
  isPlaying: audio !== null && !audio.paused && !audio.ended && !audio.error,
  error: audio?.error ?? null,
});

/** What the connection has failed to bring may come now. */
export function loadAgain(player: HTMLMediaElement | null): void {
  if (!player?.error) return;
  const { currentTime } = player;
  player.load();
  player.currentTime = currentTime;
}

export type Playback = ReturnType<typeof usePlayback>;

/** Follows an audio element, and drives it. */
export function usePlayback(audio: HTMLAudioElement | null) {
  const [state, setState] = useState(() => stateOf(audio));
  const { isPlaying } = state;
  useEffect(() => {
    const follow = () => setState(stateOf(audio));
    for (const event of events) audio?.addEventListener(event, follow);
    const timer = isPlaying ? setInterval(follow, tick) : undefined;
    follow();
    return () => {
      clearInterval(timer);
      for (const event of events) audio?.removeEventListener(event, follow);
    };
  }, [audio, isPlaying]);
  // They stay the same while it plays: what shows a long transcript needn't be drawn at every tick.
  const controls = useMemo(
    () => ({
      play() {
        loadAgain(audio);
        audio?.play().catch((error: Error) => getLogger('media').error('播放出错:', error.name));
      },
      pause: () => audio?.pause(),
      /** Where the playhead is at this moment: `time` may be a tick behind. */
      now: () => audio?.currentTime ?? 0,
      /** To the end at most; a recording that never tells its length has none. */
      moveTo(seconds: number, end = audio?.duration || 0) {
        if (!audio) return;
        audio.currentTime = Math.min(Math.max(seconds, 0), end);
        setState(stateOf(audio));
      },
    }),
    [audio],
  );
  return { ...state, ...controls };
}
