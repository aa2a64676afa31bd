/*
 * Makes the node views for rules and for blocks of an unsupported kind. Both wrap a React
 * component in a BaseNodeView whose DOM is not editable, so the caret stays out of them.
 */
import type { NodeViewConstructor } from 'prosemirror-view';
import { BaseNodeView } from '../../base/views/BaseNodeView';
import { lateComponent } from '../../base/views/lateComponent';

/**
 * Both components come from the same module and chunk, so whichever block is drawn first loads the
 * code for the other.
 */
const HorizontalRule = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './rules')).HorizontalRule,
);
const UnsupportedBlock = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './rules')).UnsupportedBlock,
);

export const ruleNodeView: NodeViewConstructor = (node, view, getPos, decorations) =>
  new BaseNodeView({
    node,
    view,
    getPos,
    decorations,
    component: HorizontalRule,
    domAttrs: { class: 'kordo-hr', contenteditable: 'false' },
  });

export const unsupportedNodeView: NodeViewConstructor = (node, view, getPos, decorations) =>
  new BaseNodeView({
    node,
    view,
    getPos,
    decorations,
    component: UnsupportedBlock,
    domAttrs: { spellcheck: 'false', contenteditable: 'false' },
  });
