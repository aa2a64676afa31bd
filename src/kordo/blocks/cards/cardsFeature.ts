/*
 * Registers three kinds of block with the editor: bookmarks, formulas and crypt blocks, each drawn
 * by a component inside a BaseNodeView. Components and panels are reached through dynamic imports,
 * while the style sheets come along with this module. Whether a panel is up is read from a flag in
 * the store's state, apart from the loading of its code.
 */
import type { NodeViewConstructor } from 'prosemirror-view';
import type { ComponentType } from 'react';
import type { EditorFeature } from '../../base/editor/EditorFeature';
import { BaseNodeView, type NodeViewProps } from '../../base/views/BaseNodeView';
import { lateComponent } from '../../base/views/lateComponent';
import { bookmarkPlugin } from './bookmark/bookmarkPlugin';
import { cryptPlugin } from './crypt/cryptPlugin';
import { mathBlockCommand } from './math/mathBlockCommand';
import { mathBlockPlugin } from './math/mathBlockPlugin';
import './bookmark/bookmark.css';
import './crypt/crypt.css';
import './math/math.css';

/**
 * The three components share one webpack chunk name, so that fetching one of them brings the
 * others too.
 */
const BookmarkCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './bookmark/BookmarkCard')).BookmarkCard,
);
const CryptBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './crypt/CryptBlock')).CryptBlock,
);
const MathBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './math/MathBlock')).MathBlock,
);

/** A block that is nothing but its component. */
const card =
  (component: ComponentType<NodeViewProps>, className: string): NodeViewConstructor =>
  (node, view, getPos, decorations) =>
    new BaseNodeView({
      node,
      view,
      getPos,
      decorations,
      component,
      domAttrs: { class: className, contenteditable: 'false', spellcheck: 'false' },
    });

/** Cards of web pages, encrypted text and formulas. */
export const cardsFeature: EditorFeature = {
  commands: { mathblock: mathBlockCommand },
  nodeViews: {
    bookmark: card(BookmarkCard, 'bookmark-container'),
    mathblock: card(MathBlock, 'mathblock-container'),
    // Not made by card, because this view needs an inline container and a hook that restyles it
    // from the node's attributes.
    crypt: (node, view, getPos, decorations) =>
      new BaseNodeView({
        node,
        view,
        getPos,
        decorations,
        component: CryptBlock,
        options: {
          inline: true,
          // The container follows the attribute: with revealed set it becomes a block of its own,
          // without it the container flows within the line.
          containerUpdateHooks(dom, { attrs }) {
            dom.style.display = attrs.revealed ? 'block' : 'inline';
          },
        },
      }),
  },
  panels: {
    bookmarkPopover: {
      isShown: state => state.bookmarkPopover.show,
      load: async () => (await import('./bookmark/BookmarkPopover')).BookmarkPopover,
    },
    mathDialog: {
      // MathBlock reads the same flag to tell whether its formula is being edited.
      isShown: state => state.mathDialog.show,
      load: async () => (await import('./math/MathDialog')).MathDialog,
    },
  },
  plugins: () => [bookmarkPlugin(), cryptPlugin(), mathBlockPlugin()],
};
