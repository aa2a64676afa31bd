/*
 * Puts together what the editor needs for cards: commands, node views, panels and plugins. A node
 * view is made at once, while the React component it shows comes through a dynamic import; the
 * popover and the dialog are loaded in the same manner. Whether a panel shows depends on its flag
 * in the editor store, which other code sets.
 */
import type { NodeViewConstructor } from 'prosemirror-view';
import type { ComponentType } from 'react';
import type { CommandModule } from '../base/commands/commandModule';
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { BaseNodeView, type NodeViewProps } from '../base/views/BaseNodeView';
import { lateComponent } from '../base/views/lateComponent';
import { bookmarkPlugin } from './bookmark/bookmarkPlugin';
import { bookmarks } from './bookmark/bookmarks.carried';
import { ForeignContentView } from './foreign/ForeignContentView';
import { mathBlockCommand } from './math/mathBlockCommand';
import { mathBlockPlugin } from './math/mathBlockPlugin';
import { memberCapsulePlugin } from './memberCapsule/memberCapsulePlugin';
import './bookmark/bookmark.css';
import './math/math.css';

/**
 * Both components name the same chunk, so webpack bundles them together and one download serves
 * both.
 */
const BookmarkCard = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './bookmark/BookmarkCard')).BookmarkCard,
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

/**
 * `bookmarks()` is called when the command runs, not when this module loads.
 */
const bookmark: CommandModule = {
  execCommand: given => bookmarks().bookmarkCommand.execCommand!(given as never),
};

/** Cards of web pages, formulas, members and foreign markup. */
export const cardsFeature: EditorFeature = {
  commands: { mathblock: mathBlockCommand, ...inUndoSteps({ bookmark }) },
  nodeViews: {
    bookmark: card(BookmarkCard, 'bookmark-container'),
    mathblock: card(MathBlock, 'mathblock-container'),
    // Doesn't go through `card`: this view gets no component and no decorations.
    foreigncontent: (node, view, getPos) => new ForeignContentView(node, view, getPos),
  },
  panels: {
    bookmarkPopover: {
      isShown: state => state.bookmarkPopover.show,
      field: () => 'text',
      load: async () => (await import('./bookmark/BookmarkPopover')).BookmarkPopover,
    },
    mathDialog: {
      isShown: state => state.mathDialog.show,
      field: () => 'text',
      load: async () => (await import('./math/MathDialog')).MathDialog,
    },
  },
  // A function, so that each call makes new plugins and two editors don't share them. ProseMirror
  // asks them in this order.
  plugins: () => [bookmarkPlugin(), mathBlockPlugin(), memberCapsulePlugin()],
};
