/*
 * Draws membercapsule nodes through a BaseNodeView. Its React component comes by a dynamic import
 * wrapped in lateComponent, so the component's code sits in a chunk of its own and not with the
 * plugin.
 */
import { Plugin, PluginKey } from 'prosemirror-state';
import { BaseNodeView } from '../../base/views/BaseNodeView';
import { lateComponent } from '../../base/views/lateComponent';
import './memberCapsule.css';

const MemberCapsuleView = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './MemberCapsuleView')).MemberCapsuleView,
);

export const memberCapsulePlugin = () =>
  new Plugin({
    key: new PluginKey('membercapsule'),
    props: {
      nodeViews: {
        membercapsule: (node, view, getPos, decorations) =>
          new BaseNodeView({
            node,
            view,
            getPos,
            decorations,
            component: MemberCapsuleView,
            options: { inline: false },
            domAttrs: { spellcheck: 'false', class: 'member-capsule' },
          }),
      },
    },
  });
