import type { Node } from 'prosemirror-model';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { getLogger } from '../../../common/log/loggers';
import { loadAgain, usePlayback } from '../../../common/ui/player/usePlayback';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { useStoreValue } from '../../base/store/useStoreValue';
import { holdsItsData, usePlayableAddress } from '../resources/usePlayableAddress';
import { useTryAgain } from '../resources/useTryAgain';
import { makeLocalAudioWave, requestAudioDuration, requestAudioWaveData } from './audioDataRequests';

/** After this long, Play is offered on clients that load nothing of a recording before it plays. */
const patience = 10_000;

/** These systems' web views leave a recording's length to the host. */
function hostKnowsDuration(): boolean {
  const [major = 0, minor = 0] = editorConfig.getConfig().env.osVersion.split('.').map(Number);
  return platform.getIsIos() && major >= 17 && minor >= 4;
}

function isAppletOnIos(): boolean {
  const { userAgent, platform: system, maxTouchPoints } = navigator;
  const isTouchMac = system.includes('Mac') && maxTouchPoints > 1;
  return platform.getIsApplet() && (/iPad|iPhone|iPod/.test(userAgent) || isTouchMac);
}

/** Each source has an element of its own: nothing of the one before stays. */
function useAudioElement(address: string | undefined): HTMLAudioElement | null {
  const [audio, setAudio] = useState<HTMLAudioElement | null>(null);
  useEffect(() => {
    if (!address) return;
    const made = new Audio(address);
    made.preload = 'metadata';
    made.onended = () => {
      made.currentTime = 0;
    };
    made.onerror = () => getLogger('audio').warn('audio error message:', made.error?.message);
    setAudio(made);
    return () => {
      setAudio(null);
      made.pause();
      made.removeAttribute('src');
      made.load();
    };
  }, [address]);
  return audio;
}

export type Recording = ReturnType<typeof useRecording>;

/** Plays an audio node, and asks the host for its bars and, where needed, its length. */
export function useRecording({ attrs: { hash, url, src, reference, uploadstate } }: Node) {
  const source: string = src || url || '';
  const audio = useAudioElement(usePlayableAddress(source));
  const playback = usePlayback(audio);
  useTryAgain(uploadstate, () => loadAgain(audio));
  const waveData = useStoreValue(({ audio }) => audio.waveMap[hash]?.data);
  const hostDuration = useStoreValue(({ audio }) => (hostKnowsDuration() && audio.durationMap[hash]) || 0);
  const [hasWaited, setWaited] = useState(false);
  /** Goes on the element that the bars fill. */
  const waveBox = useRef<HTMLDivElement>(null);

  const hasAsked = useRef(false);
  const ask = useEffectEvent(() => {
    const count = Math.round((waveBox.current?.clientWidth || Number.NaN) * devicePixelRatio);
    requestAudioWaveData({ hash, url, reference }, count, hasAsked.current);
    hasAsked.current = true;
    if (holdsItsData(source) && !waveData) makeLocalAudioWave(hash, count || 1);
    if (hostKnowsDuration()) requestAudioDuration({ hash, url, reference }, true);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: all begins anew with another recording.
  useEffect(() => {
    ask();
    setWaited(false);
    if (!hostKnowsDuration() && !isAppletOnIos()) return;
    const timer = setTimeout(() => setWaited(true), patience);
    return () => clearTimeout(timer);
  }, [hash, url, src]);

  const duration = hostDuration || playback.duration;
  return {
    ...playback,
    duration,
    waveData,
    waveBox,
    ready: !playback.error && (playback.hasMetadata || hostDuration > 0 || hasWaited),
    moveTo: (seconds: number) => playback.moveTo(seconds, duration || Number.MAX_VALUE),
  };
}
