/*
 * Keeps which tip is up, one flag for code blocks and one for Markdown, and what the tip is
 * anchored to. The flags are independent, but both tips share the one `anchor`. A context reset
 * hides both.
 */
import { action, merge, type Reducer } from '../../../../../common/store/slice';
import { editorSlice } from '../../editorSlice';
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

/**
 * The anchor stands beside the payload on the action itself, not within it.
 */
export const showCodeblockDebut = (anchor: unknown) => ({ ...action(SHOW_CODEBLOCK_DEBUT), anchor });
export const hideCodeblockDebut = () => action(HIDE_CODEBLOCK_DEBUT);
export const showMarkdownDebut = () => ({ ...action(SHOW_MARKDOWN_DEBUT), anchor: '' });
export const hideMarkdownDebut = () => action(HIDE_MARKDOWN_DEBUT);

const initialState: DebutState = { codeblock: false, markdown: false, anchor: '' };

export const debut: Reducer<DebutState> = editorSlice(() => initialState, {
  // That is why the anchor is read from the third argument, the whole action.
  [SHOW_CODEBLOCK_DEBUT]: (state, _payload, { anchor }) => merge(state, { codeblock: true, anchor }),
  // Leaves `anchor` as it was; only the flag tells whether the tip shows.
  [HIDE_CODEBLOCK_DEBUT]: state => merge(state, { codeblock: false }),
  // Clears the anchor, also one that a code block tip had set.
  [SHOW_MARKDOWN_DEBUT]: state => merge(state, { markdown: true, anchor: '' }),
  [HIDE_MARKDOWN_DEBUT]: state => merge(state, { markdown: false }),
  [RESET_CONTEXT]: () => initialState,
});
