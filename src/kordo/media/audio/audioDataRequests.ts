import { HostNotifier } from '../../base/host/hostNotifier';
import { setAudioWaveState } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

interface AudioResource {
  hash: string;
  url: string;
  reference: string;
}

const usualCount = 1400;

/** Asks the host once for the heights of a recording's bars; its answer reaches every block of the recording. */
export function requestAudioWaveData(
  { hash, url, reference }: AudioResource,
  count: number,
  force = false,
): void {
  const { waveMap } = editorStore.getState().audio;
  const wanted = Number.isNaN(count) ? usualCount : count;
  const isKnown = Object.hasOwn(waveMap, hash);
  if (isKnown && !force) return;
  HostNotifier.send('getAudioWaveData', { hash, url, reference, count: wanted });
  if (!isKnown)
    dispatchToStore(
      setAudioWaveState({ waveMap: { ...waveMap, [hash]: { count: wanted, data: undefined } } }),
    );
}

/** On clients whose web view doesn't tell a recording's length, the host does. */
export function requestAudioDuration({ hash, url, reference }: AudioResource): void {
  HostNotifier.send('getAudioDuration', { hash, url, reference });
}
