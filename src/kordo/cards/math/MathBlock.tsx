/*
 * Draws a formula block in the note: a placeholder at first, the typeset formula once it is seen,
 * and around it the handles, hover menu, border and awareness marks. The typesetter comes by a
 * dynamic import; the element it renders is handed back into state, and the hover menu is anchored
 * to that. A click on desktop and the menu's edit item both select the block and run the math
 * command with type edit, which leads to the dialog or, on phones, to the host.
 */
import type { EditorView } from 'prosemirror-view';
import { createElement, useLayoutEffect, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import type { StoreState } from '../../base/store/editorStore';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { blockAt, copyBlock, deleteBlock, selectBlock } from '../../base/views/blockActions';
import { growWhenSeen } from '../../base/views/growInPlace';
import { lazyInPlace } from '../../base/views/lazyInPlace';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../base/widgets/chrome/BlockHandles';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { useBlockHover } from '../../base/widgets/chrome/useBlockHover';
import type { MathBlockRendererProps } from './MathBlockRenderer';
import { mathBlockCommand } from './mathBlockCommand';

const isDialogShown = (state: StoreState) => state.mathDialog.show;

/**
 * The state is read after selectBlock, since the command finds its formula by the selection in the
 * state it is given. One taken earlier would still hold the old selection. Where the block can't
 * be selected, nothing is opened.
 */
function editBlock(block: NodeViewProps): void {
  if (!selectBlock(block)) return;
  const { view } = block;
  const { state, dispatch } = view;
  mathBlockCommand.execCommand?.({ name: 'mathblock', value: { type: 'edit' }, state, dispatch, view });
}

/** Typesetting takes its time: a formula waits until it is about to come on screen, or the note is printed. */
function useSeen({ dom, view }: NodeViewProps): boolean {
  // Read once, at the first render: in print mode the formula is typeset straight away, without
  // waiting to be seen.
  const [isSeen, setSeen] = useState(() => document.body.classList.contains('printMode'));
  // The setter is only called with true, so a formula that scrolls away again stays typeset. What
  // growWhenSeen returns serves React as the cleanup, when the block goes or its dom or view
  // changes.
  useLayoutEffect(() => growWhenSeen(view, dom, () => setSeen(true), true), [dom, view]);
  return isSeen;
}

function menuOf(block: NodeViewProps): HoverMenuItem[] {
  const { view } = block;
  // The name makes the id, the key of the tip and the event label: edit gives mathblock-edit,
  // Mathblock.edit and edit_block.
  const item = (name: 'edit' | 'copy' | 'delete', icon: HoverMenuItem['icon'], action: () => void) => ({
    id: `mathblock-${name}`,
    tip: kordoL10n.t(`Mathblock.${name}`),
    eventLabel: `${name}_block`,
    icon,
    action,
  });
  const edit = item('edit', commonIcons.pencil, () => {
    // First: the dialog takes the focus, and what is typed before it is there.
    view.focus();
    editBlock(block);
  });
  return [
    ...(editorConfig.getConfig().env.isSabrotel ? [] : [edit]),
    item('copy', hoverMenuIcons.copy, () => copyBlock(block)),
    item('delete', hoverMenuIcons.del, () => {
      deleteBlock(block);
      view.focus();
    }),
    ...commentMenuItem(block),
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

/** Brings the typesetter, which notes without formulas don't need. */
const MathBlockRenderer = lazyInPlace<MathBlockRendererProps & { view: EditorView }>(
  async () => (await import('./MathBlockRenderer')).default,
  () => placeholder,
);

export function MathBlock(block: NodeViewProps) {
  const { view, node, dom, selected, decorations, getPos } = block;
  // The renderer's ref fills this, and empties it on unmount. It is state rather than a ref so
  // that the element's arrival renders the block again and the menu can appear. While only the
  // placeholder has been shown it is null, and there is no menu.
  const [formula, setFormula] = useState<HTMLElement | null>(null);
  const isHovered = useBlockHover(dom);
  const isEdited = useStoreValue(isDialogShown);
  const isSeen = useSeen(block);
  // A note that can't be edited gets neither handles nor menu, hovered or not.
  const hasControls = view.editable && (isHovered || selected);
  const onClick = () => {
    if (view.editable && platform.getIsDesktop()) editBlock(block);
  };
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
            menus={menuOf(block)}
            pos={view.state.doc.resolve(blockAt(block)?.pos ?? 0)}
            el={formula}
            selected={selected && !isEdited}
          />
        )}
        <BlockBorder node={node} selected={selected} />
        {isSeen ? (
          <MathBlockRenderer view={view} node={node} container={setFormula} handleClick={onClick} />
        ) : (
          placeholder
        )}
      </div>
      <NodeAwareness decorations={decorations} />
    </>
  );
}
