/*
 * Holds what is known of the open note: its identity, its text settings, its zoom and its
 * real-time documents. A setup lays many members over the state at once through
 * setNoteInformation, while the other actions change one member each. Line heights pass through
 * the preset table on both ways in, and zoom steps go through a fixed ladder. There is no handler
 * for a reset of the context, so the values stay until other ones are set.
 */
import type { Doc } from 'yjs';
import { action, merge, type Reducer, set } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
import type { BookCover } from './bookCover';

export interface RealtimeState {
  /** The note is being converted to a real-time note. */
  convertToRTE?: boolean;
  yDocLocal?: unknown;
  yDocRemote?: unknown;
  commentYDocLocal?: unknown;
  /** The note's shared document, made at setup. */
  noteDoc?: Doc;
  commentingDelegator?: {
    applyUpdateMessage(update: Uint8Array, noteMeta?: undefined, type?: 'LOCAL'): void;
  };
  commentYDoc?: Doc;
}

export interface NoteInformation {
  /** Fresh at every setup, so that setting up the same note again shows as a new note. */
  contextKey: string | null;
  guid: string | null;
  contentClass: string;
  title: string | null;
  source: string | null;
  vqml: string;
  bookCover: BookCover | null;
  editable: boolean;
  imageAnnotate: boolean;
  flatten: boolean | null;
  lineHeight: string | number | null;
  paragraphSpacing: string | number | null;
  titleFontSize: number;
  /** Block ids of the folded headings and code blocks. */
  foldedBlocks: string[];
  resources: object | null;
  /** Null for a note that isn't edited in real time. */
  realtime: RealtimeState | null;
  /**
   * Held to the limits only by a step: a value set directly is stored as it is, even 4.
   */
  zoomValue: number;
  biDiEnabled: boolean;
  biDiUrl: string;
  aiMode: boolean;
}

export const SET_NOTE_INFORMATION = 'SET_NOTE_INFORMATION';
export const UPDATE_NOTE_TITLE = 'UPDATE_NOTE_TITLE';
export const UPDATE_REALTIME = 'UPDATE_REALTIME';
export const UPDATE_EDITABLE = 'UPDATE_EDITABLE';
export const UPDATE_FLATTEN = 'UPDATE_FLATTEN';
export const ZOOM_IN = 'ZOOM_IN';
export const ZOOM_OUT = 'ZOOM_OUT';
export const UPDATE_ZOOM_VALUE = 'UPDATE_ZOOM_VALUE';
export const UPDATE_LINE_HEIGHT = 'UPDATE_LINE_HEIGHT';
export const UPDATE_PARAGRAPHSPACING = 'UPDATE_PARAGRAPHSPACING';
export const UPDATE_TITLE_FRONT_SIZE = 'UPDATE_TITLE_FRONT_SIZE';

export const setNoteInformation = (payload: Partial<NoteInformation>) =>
  action(SET_NOTE_INFORMATION, payload);
export const setNoteTitle = (payload: string) => action(UPDATE_NOTE_TITLE, payload);
export const updateRealtime = (payload: RealtimeState | null) => action(UPDATE_REALTIME, payload);
export const updateEditable = (payload: boolean) => action(UPDATE_EDITABLE, payload);
export const updateFlatten = (payload: boolean) => action(UPDATE_FLATTEN, payload);
export const zoomIn = () => action(ZOOM_IN);
export const zoomOut = () => action(ZOOM_OUT);
export const updateZoomValue = (payload: number) => action(UPDATE_ZOOM_VALUE, payload);
export const updateLineHeight = (payload: string | number | null) => action(UPDATE_LINE_HEIGHT, payload);
export const updateParagraphSpacing = (payload: string | number | null) =>
  action(UPDATE_PARAGRAPHSPACING, payload);
export const updateTitleFontSize = (payload: number) => action(UPDATE_TITLE_FRONT_SIZE, payload);

const initialState: NoteInformation = {
  contextKey: null,
  guid: null,
  contentClass: 'morvelin.brimLeaf',
  title: null,
  source: null,
  vqml: '',
  bookCover: null,
  editable: false,
  imageAnnotate: false,
  flatten: null,
  lineHeight: null,
  paragraphSpacing: null,
  titleFontSize: 16,
  foldedBlocks: [],
  resources: null,
  realtime: null,
  zoomValue: 1,
  biDiEnabled: false,
  biDiUrl: '',
  aiMode: false,
};

/** The store holds what they stand for, never their names. */
const lineHeightPresets = new Map<unknown, string>([
  ['recommend', '1.6'],
  ['compact', '1.4'],
  ['loose', '1.9'],
]);
/**
 * What is no preset passes through unchanged, null included: 'compact' gives '1.4', while 1.5
 * stays 1.5.
 */
const lineHeightOf = (value: string | number | null) => lineHeightPresets.get(value) ?? value;

/**
 * Must stay in ascending order, since the search takes the first rung that fits. It reaches beyond
 * the two limits on both sides, so that a step from a limit still finds a rung, which is then cut
 * back.
 */
const zoomLadder = [0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];
const lowestZoom = 0.75;
const highestZoom = 2;

/** The rung one step from the first rung that `zoom` reaches; past the last one it starts from 3. */
function zoomStep(zoom: number, direction: 1 | -1): number {
  // On the way up the search ends at 2, so a larger zoom finds no rung; on the way down the rungs
  // above 2 count as well.
  const rungs = direction === 1 ? zoomLadder.slice(0, zoomLadder.indexOf(highestZoom) + 1) : zoomLadder;
  // The margin of 0.01 absorbs small deviations: 1.005 still counts as 1 and steps up to 1.1
  // rather than to 1.25.
  const at = rungs.findIndex(rung => zoom <= rung + 0.01);
  // From the lowest rung a step down stays there instead of reading index -1, which would give
  // undefined.
  const stepped = at < 0 ? 3 : zoomLadder[Math.max(at + direction, 0)];
  // From 0.75 down the ladder gives 0.67, which becomes 0.75 again; from 2 up it gives 2.5, which
  // becomes 2.
  return Math.min(Math.max(stepped, lowestZoom), highestZoom);
}

export const noteInformationReducer: Reducer<NoteInformation> = editorSlice(() => initialState, {
  // Line height comes after the payload's spread, so an undefined one keeps the old value. Other
  // members have no such protection: one given as undefined overwrites what was there.
  [SET_NOTE_INFORMATION]: (state, payload: Partial<NoteInformation>) => ({
    ...state,
    ...payload,
    lineHeight: payload.lineHeight === undefined ? state.lineHeight : lineHeightOf(payload.lineHeight),
  }),
  [UPDATE_NOTE_TITLE]: set('title'),
  [UPDATE_REALTIME]: set('realtime'),
  [UPDATE_EDITABLE]: set('editable'),
  [UPDATE_FLATTEN]: set('flatten'),
  [ZOOM_IN]: state => merge(state, { zoomValue: zoomStep(state.zoomValue, 1) }),
  [ZOOM_OUT]: state => merge(state, { zoomValue: zoomStep(state.zoomValue, -1) }),
  [UPDATE_ZOOM_VALUE]: set('zoomValue'),
  [UPDATE_LINE_HEIGHT]: (state, payload) => merge(state, { lineHeight: lineHeightOf(payload) }),
  [UPDATE_PARAGRAPHSPACING]: set('paragraphSpacing'),
  [UPDATE_TITLE_FRONT_SIZE]: set('titleFontSize'),
});
