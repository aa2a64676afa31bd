import { Plugin, PluginKey } from 'prosemirror-state';
import { BaseNodeView } from '../../../base/views/BaseNodeView';
import { MemberCapsuleView } from './MemberCapsuleView';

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
