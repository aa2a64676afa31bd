import { EventLabel } from '../../../common/analytics/vocabulary';
import type { BoxKind } from '../../base/blocks/boxKinds';
import { boxCommand } from '../../base/blocks/wrapCommand';
import { selectionInMarkers } from '../../base/schema/markerGroupFinder';
import { editorIcons } from '../../base/widgets/editorIcons';
import { blockquotePlugin } from './blockquotePlugin';

export const quoteBox: BoxKind = {
  type: 'blockquote',
  command: boxCommand({
    name: 'blockquote',
    action: 'block-quote',
    keepsLineHeight: true,
    isRefused: ({ selection }) => selectionInMarkers(selection),
  }),
  plugin: blockquotePlugin,
  title: 'Quote',
  icon: editorIcons.quote,
  insert: { group: 'basic block', words: 'blockquote' },
  labels: {
    insertMenu: 'insert_block_quotation',
    convertMenu: 'change_to_quotation',
    toolbar: EventLabel.InsertBlockQuotation,
  },
  toPresentation: (_, content) => `<blockquote>${content}</blockquote>`,
  toWord: () => ({ barColor: 'e6e6e6', smallTextColor: '73808c' }),
};
