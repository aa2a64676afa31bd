/*
 * Describes the quote as a kind of box: one record holds the command that makes it, the plugin
 * that draws it, its entries in menu and toolbar, and its forms for presentation and Word. The
 * plugin hands the node view to boxProps, and the view adapts a general BoxView to the look of a
 * quote.
 */
import { Plugin, PluginKey } from 'prosemirror-state';
import { EventLabel } from '../../../common/analytics/vocabulary';
import type { BoxKind } from '../../base/blocks/boxKinds';
import { boxProps } from '../../base/blocks/boxProps';
import { boxCommand } from '../../base/blocks/wrapCommand';
import { selectionInMarkers } from '../../base/schema/markerGroupFinder';
import { BoxView } from '../../base/views/BoxView';
import { editorIcons } from '../../base/widgets/editorIcons';
import { mayLayOutLater } from '../layout/layoutPlugin';

/** The outline of a commented quote lies over its bar. */
const outline = {
  borderLeftWidth: '3px',
  left: '-3px',
  borderTopLeftRadius: 0,
  borderBottomLeftRadius: 0,
};

class BlockquoteView extends BoxView {
  constructor(...place: ConstructorParameters<typeof BoxView>) {
    // The outline, the components and the content element are there only after this call, so the
    // changes follow it.
    super(...place);
    this.outline = outline;
    this.components.className = 'quoteComponentWarp';
    this.contentDOM.className = 'quoteContent';
    mayLayOutLater(this.view, this.dom);
  }
}

/**
 * A function, so that each call makes a new plugin with a key of its own.
 */
const blockquotePlugin = () =>
  new Plugin({ key: new PluginKey('blockquote'), props: boxProps('blockquote', BlockquoteView) });

export const quoteBox: BoxKind = {
  type: 'blockquote',
  command: boxCommand({
    name: 'blockquote',
    action: 'block-quote',
    keepsLineHeight: true,
    // The command is turned down where the selection lies in markers.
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
