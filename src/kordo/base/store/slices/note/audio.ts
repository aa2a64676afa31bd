import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface AudioWave {
  /** How many bars were asked for. */
  count: number;
  /** Their heights; absent until the host has answered. */
  data?: number[];
}

export interface AudioState {
  /** From resource hash to the audio's waveform. */
  waveMap: Record<string, AudioWave>;
  durationMap: Record<string, number>;
}

export const SET_AUDIO_WAVE_STATE = 'SET_AUDIO_WAVE_STATE';
export const SET_AUDIO_DURATION = 'SET_AUDIO_DURATION';

/** Takes a whole new `waveMap`: a copy with the new entry. */
export const setAudioWaveState = (payload: Partial<AudioState>) => action(SET_AUDIO_WAVE_STATE, payload);
export const setAudioDuration = (payload: Record<string, number>) => action(SET_AUDIO_DURATION, payload);

const initialState: AudioState = { waveMap: {}, durationMap: {} };

export const audio: Reducer<AudioState> = editorSlice(() => initialState, {
  [SET_AUDIO_WAVE_STATE]: merge,
  [SET_AUDIO_DURATION]: (state, payload) => ({
    ...state,
    durationMap: { ...state.durationMap, ...payload },
  }),
});
