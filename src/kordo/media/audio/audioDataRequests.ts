import { HostNotifier } from '../../base/host/hostNotifier';
import { setAudioWaveState } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

interface AudioResource {
  hash: string;
  url: string;
  reference: string;
}

const usualCount = 1400;

const known = () => editorStore.getState().audio;

/** Without a count the one that was asked for stays; null for the heights gives random ones. */
export function setAudioWaveEntry(hash: string, entry: { count?: number; data?: number[] | null }): void {
  const { waveMap } = known();
  const count = entry.count ?? waveMap[hash]?.count ?? 0;
  const data = entry.data === null ? Array.from({ length: count }, Math.random) : entry.data;
  dispatchToStore(setAudioWaveState({ waveMap: { ...waveMap, [hash]: { count, data } } }));
}

/** Asks the host once for the heights of a recording's bars; its answer reaches every block of the recording. */
export function requestAudioWaveData(
  { hash, url, reference }: AudioResource,
  wanted: number,
  force = false,
): void {
  const count = Number.isFinite(wanted) ? wanted : usualCount;
  const isKnown = Object.hasOwn(known().waveMap, hash);
  if (isKnown && !force) return;
  // First, since a host may answer before `send` returns.
  if (!isKnown) setAudioWaveEntry(hash, { count });
  HostNotifier.send('getAudioWaveData', { hash, url, reference, count });
}

/** Bars for a recording that stands in its own address, where the host has no file to read. */
export const makeLocalAudioWave = (hash: string, count: number) =>
  setAudioWaveEntry(hash, { count, data: null });

/** On clients whose web view doesn't tell a recording's length, the host does. */
export function requestAudioDuration({ hash, url, reference }: AudioResource, force = false): void {
  if (force || !known().durationMap[hash]) HostNotifier.send('getAudioDuration', { hash, url, reference });
}
