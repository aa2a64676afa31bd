/*
 * Puts an online video into the note, or opens a popover to ask for one when the value names no
 * source. A source passes through `addressOf` both when the command is queried and when it runs,
 * so the two agree on what a phone's embedding code means. The query also asks `playerAddress` and
 * looks at the place of the selection, while running checks only the scheme of the address.
 */
import { NodeSelection } from 'prosemirror-state';
import { parseInert } from '../../../common/dom/inertDocument';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import type { CommandModule } from '../../base/commands/commandModule';
import { platform } from '../../base/config/platform';
import { showVideoPopover } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { insertCardAtSelection } from '../insertCard';
import { playerAddress } from './embedAddresses';

/**
 * Null for text without an iframe, such as a bare address.
 */
const iframeOf = (markup: string) => parseInert(markup).querySelector('iframe');

/** On a phone the host hands over embedding code: its address, with the size that the code asks for. */
function addressOf(source: string): string | undefined {
  if (!platform.getIsMobile()) return source;
  const iframe = iframeOf(source);
  let address = iframe?.getAttribute('src');
  if (!iframe || !address) return;
  for (const name of ['width', 'height'] as const) {
    const size = iframe.getAttribute(name) ?? '';
    // Only plain digits count, so `100%` or a missing size adds nothing. Without a query in the
    // address, width 560 brings `?videowidth=560`, and the height then finds that `?` and joins
    // with `&`.
    if (/^\d+$/.test(size)) address += `${address.includes('?') ? '&' : '?'}video${name}=${size}`;
  }
  return address;
}

const sourceOf = (value: unknown) =>
  typeof value === 'string' ? value : (value as { source?: string } | undefined)?.source;

export const onlineVideoCommand: CommandModule<string | { source?: string; videoType?: string }> = {
  execCommand({ value, state, dispatch, view }) {
    // Without `dispatch` nothing may change, so the answer comes before the value is looked at.
    if (!dispatch) return true;
    const source = sourceOf(value);
    if (!source) {
      dispatchToStore(showVideoPopover({ videoType: (typeof value === 'object' && value?.videoType) || '' }));
      return true;
    }
    const href = addressOf(source)
      ?.replace(/^\/\//, 'https://')
      .replace(/^file:\/\//, 'https://');
    if (!href || !/^https?:\/\//i.test(href)) return false;
    const { tr, schema } = state;
    insertCardAtSelection(tr, state, schema.nodes.onlinevideo.create({ href }));
    dispatch(tr.scrollIntoView());
    view.focus();
    if (platform.getIsMobile()) analyticsHelper('video_insert_block_online_suc', 'note_editor_block');
    return true;
  },
  queryCommandValue: ({ state: { selection } }) =>
    selection instanceof NodeSelection && selection.node.type.name === 'onlinevideo',
  queryCommandEnabled({
    value,
    state: {
      selection: { $from, $to },
    },
  }) {
    // Depth 1 means a paragraph right under the document; one inside a list item or a table cell
    // lies deeper and is refused.
    const fits = [$from, $to].every(({ depth, parent }) => depth === 1 && parent.type.name === 'p');
    const source = sourceOf(value);
    return fits && (!source || (!!addressOf(source) && !!playerAddress(source)));
  },
};
