/*
 * Describes the callout block to the editor: the command that makes one, its plugin, its menu
 * entries and its two exports. The colour is the thread between them: the command carries
 * `bgColorId` over to new attributes, the presentation export turns it into a class name, and the
 * Word export into a bare colour value.
 */
import { EventLabel } from '../../common/analytics/vocabulary';
import type { BoxKind } from '../base/blocks/boxKinds';
import { boxCommand } from '../base/blocks/wrapCommand';
import { editorIcons } from '../base/widgets/editorIcons';
import { calloutPlugin } from './calloutPlugin';

export const calloutBox: BoxKind = {
  type: 'callout',
  command: boxCommand({
    name: 'callout',
    action: 'call-out',
    focuses: true,
    trailingAttrs({ selection: { $from, $to } }) {
      // At depth 0 there is no block for `node(1)` to give, and a selection across two top-level
      // blocks has no single source of attributes.
      if (!$from.depth || $from.index(0) !== $to.index(0)) return;
      const { attrs } = $from.node(1);
      // At the very first position inside the top-level block all its attributes go along; further
      // in only the colour does, as null when there is none.
      return $from.pos === $from.start(1) ? attrs : { bgColorId: attrs.bgColorId ?? null };
    },
  }),
  plugin: calloutPlugin,
  title: 'Callout',
  icon: editorIcons.callout,
  insert: { group: 'Advanced Block', hint: 'Callout Preview' },
  labels: {
    insertMenu: 'insert_block_callout',
    convertMenu: 'change_to_callout',
    toolbar: EventLabel.ChangeToCallout,
  },
  toPresentation({ attrs }, content, isWindows) {
    const tag = isWindows ? 'div' : 'vq-alert';
    // The id lands inside a quoted class attribute, so all but word characters and hyphens is
    // dropped: `a'b c` becomes `abc`, and a missing id becomes an empty string.
    const colorClass = String(attrs.bgColorId ?? '').replace(/[^\w-]/g, '');
    const mark = (side: string) => `<div class='vqcp-kordo-alert-${side}-mark'></div>`;
    const text = `<div class='vqcp-kordo-alert-text'>${content}</div>`;
    return `<${tag} class='vqcp-kordo-alert ${colorClass}'>${mark('left')}${text}${mark('right')}</${tag}>`;
  },
  // `colorEBF3F5` gives `EBF3F5`; an empty or missing id gives the default `f5fafb`.
  toWord: ({ bgColorId }) => ({ frameColor: String(bgColorId || 'f5fafb').replace('color', '') }),
};
