/*
 * Holds the cover of the open note, or null when it has none; a reset of the context has no
 * handler here and leaves it as it is.
 */
import { action, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';

export interface BookCover {
  img?: string;
  title?: string;
  author?: string;
  publishHouse?: string;
  publishTime?: string;
  noBorderRadius?: boolean;
  isShareNote?: boolean;
  isShorthand?: boolean;
  inRecycleBin?: boolean;
  [member: string]: unknown;
}

export const SET_BOOK_COVER = 'SET_BOOK_COVER';
export const CLEAR_BOOK_COVER = 'CLEAR_BOOK_COVER';

/** Lays the record over the note's cover; without a record the note has none. */
export const setBookCover = (payload?: BookCover | null) => action(SET_BOOK_COVER, payload);
export const clearBookcover = () => action(CLEAR_BOOK_COVER);

export const bookCover: Reducer<BookCover | null> = editorSlice<BookCover | null>(() => null, {
  // Spreading a null state adds nothing, so a first record stands alone; later, { title: 'B' }
  // laid over { img: 'x', title: 'A' } keeps the image.
  [SET_BOOK_COVER]: (state, payload) => (payload ? { ...state, ...payload } : null),
  [CLEAR_BOOK_COVER]: () => null,
});
