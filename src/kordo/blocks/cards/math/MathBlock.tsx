/*
 * Draws a formula block with its handles, hover menu and border around a renderer that is fetched
 * on first use. A click on the formula and the menu's edit item take the same path: the block is
 * selected in the note, then the mathblock command runs. The renderer hands its element back
 * through a state setter, and the menu is shown only once that element is there. Handlers and menu
 * work with the position found at the last render.
 */
import { NodeSelection } from 'prosemirror-state';
import { createElement, lazy, Suspense, useRef, useState } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { kordoL10n } from '../../../base/l10n/localizer';
import type { StoreState } from '../../../base/store/editorStore';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { copyByPlatform } from '../../../base/utils/browserUtils';
import type { NodeViewRecord } from '../../../base/views/BaseNodeView';
import { NodeAwareness } from '../../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../../base/widgets/chrome/BlockHandles';
import { commentMenuItem } from '../../../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../../base/widgets/chrome/hoverMenuIcons';
import { useBlockHover } from '../../../base/widgets/chrome/useBlockHover';
import './math.css';
import { mathBlockCommand } from './mathBlockCommand';

/** Brings the typesetter, which notes without formulas don't need. */
const MathBlockRenderer = lazy(() => import('./MathBlockRenderer'));

const isDialogShown = (state: StoreState) => state.mathDialog.show;

/**
 * The order counts: view.state is read again after the selection was dispatched, so that the
 * command gets a state in which this block is the selected node.
 */
function editBlock({ view }: NodeViewRecord, pos: number): void {
  view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
  mathBlockCommand.execCommand?.({
    name: 'mathblock',
    value: { type: 'edit' },
    state: view.state,
    dispatch: view.dispatch,
    view,
  });
}

function menuOf(block: NodeViewRecord, pos: number): HoverMenuItem[] {
  const { view } = block;
  const item = (name: 'edit' | 'copy' | 'delete', icon: HoverMenuItem['icon'], action: () => void) => ({
    id: `mathblock-${name}`,
    tip: kordoL10n.t(`Mathblock.${name}`),
    eventLabel: `${name}_block`,
    icon,
    action,
  });
  const edit = item('edit', commonIcons.pencil, () => {
    editBlock(block, pos);
    view.focus();
  });
  return [
    ...(editorConfig.getConfig().env.isSabrotel ? [] : [edit]),
    item('copy', hoverMenuIcons.copy, () => {
      // copyByPlatform is told nothing about the block, so the selection has to hold it first.
      view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
      copyByPlatform();
    }),
    item('delete', hoverMenuIcons.del, () => {
      // Counts the block as one position wide, as ProseMirror does with leaf nodes: a block at 7
      // is deleted as the range 7 to 8.
      view.dispatch(view.state.tr.delete(pos, pos + 1));
      view.focus();
    }),
    ...commentMenuItem(view, pos),
  ];
}

/** Keeps the height of a line until the typesetter has come. */
const placeholder = createElement(
  'vq-mathblock',
  null,
  <span aria-hidden="true" style={{ visibility: 'hidden' }}>
    6
  </span>,
);

export function MathBlock(block: NodeViewRecord) {
  const { view, node, dom, selected, decorations, getPos } = block;
  // State and not a ref, so that the arrival of the element renders again and the menu can appear.
  const [formula, setFormula] = useState<HTMLElement | null>(null);
  const isHovered = useBlockHover(dom);
  const isEdited = useStoreValue(isDialogShown);
  const lastPos = useRef(0);
  const now = getPos();
  // getPos can give undefined, or a place the present document no longer has. The last good
  // position then stays in use, since resolving one outside the document would throw. In a
  // document of size 10, 9 is taken over and 10 is not.
  if (typeof now === 'number' && now < view.state.doc.content.size) lastPos.current = now;
  const pos = lastPos.current;
  // A note that can't be edited gets neither handles nor menu, even when the block is hovered or
  // selected.
  const hasControls = view.editable && (isHovered || selected);
  const onClick = () => {
    if (view.editable && platform.getIsDesktop()) editBlock(block, pos);
  };
  // The two controls ask different questions of the platform: handles need a desktop, the menu
  // anything but a mobile. While the dialog is open the menu isn't told that the block is
  // selected.
  return (
    <>
      {hasControls && platform.getIsDesktop() && (
        <div className="block-hover-button-warp">
          <BlockHandles view={view} getPos={getPos} node={node} />
        </div>
      )}
      <div className={`kordo-block-inner mathblockOuter ${selected ? 'selected' : ''}`}>
        {hasControls && !platform.getIsMobile() && formula && (
          <HoverMenu
            menus={menuOf(block, pos)}
            pos={view.state.doc.resolve(pos)}
            el={formula}
            selected={selected && !isEdited}
          />
        )}
        <BlockBorder node={node} selected={selected} />
        <Suspense fallback={placeholder}>
          <MathBlockRenderer node={node} container={setFormula} handleClick={onClick} />
        </Suspense>
      </div>
      <NodeAwareness decorations={decorations} />
    </>
  );
}
