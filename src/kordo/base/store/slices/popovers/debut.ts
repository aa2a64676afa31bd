import { merge, sliceReducer } from '../../../../../common/store/slice';
import { RESET_CONTEXT } from '../../resetActions';

/** First-use tips. */
export interface DebutState {
  codeblock: boolean;
  markdown: boolean;
  anchor: unknown;
}

export const SHOW_CODEBLOCK_DEBUT = 'SHOW_CODEBLOCK_DEBUT';
export const HIDE_CODEBLOCK_DEBUT = 'HIDE_CODEBLOCK_DEBUT';
export const SHOW_MARKDOWN_DEBUT = 'SHOW_MARKDOWN_DEBUT';
export const HIDE_MARKDOWN_DEBUT = 'HIDE_MARKDOWN_DEBUT';

export const showCodeblockDebut = (anchor: unknown) => ({ type: SHOW_CODEBLOCK_DEBUT, anchor });
export const hideCodeblockDebut = () => ({ type: HIDE_CODEBLOCK_DEBUT });
export const showMarkdownDebut = () => ({ type: SHOW_MARKDOWN_DEBUT, anchor: '' });
export const hideMarkdownDebut = () => ({ type: HIDE_MARKDOWN_DEBUT });

const initialState: DebutState = { codeblock: false, markdown: false, anchor: '' };

export const debut = sliceReducer<DebutState>(() => initialState, {
  [SHOW_CODEBLOCK_DEBUT]: (state, _payload, { anchor }) => merge(state, { codeblock: true, anchor }),
  [HIDE_CODEBLOCK_DEBUT]: state => merge(state, { codeblock: false }),
  [SHOW_MARKDOWN_DEBUT]: state => merge(state, { markdown: true, anchor: '' }),
  [HIDE_MARKDOWN_DEBUT]: state => merge(state, { markdown: false }),
  [RESET_CONTEXT]: () => initialState,
});
