/*
 * Decides whether a block gets its handles and hover menu, and draws both. Write access, a desktop
 * platform and hover or selection must come together before the position is asked for; the menu
 * also needs an anchor.
 */
import { platform } from '../../config/platform';
import { useCanWrite } from '../../editor/useCanWrite';
import type { NodeViewProps } from '../../views/BaseNodeView';
import { BlockHandles } from './BlockHandles';
import { HoverMenu, type HoverMenuItem } from './HoverMenu';
import { useBlockHover } from './useBlockHover';

interface BlockControlsProps {
  block: NodeViewProps;
  menu?: () => HoverMenuItem[];
  /** What the menu stands at. */
  anchor?: HTMLElement | null;
}

/** The handle and the menu of a block that is under the pointer or selected. */
export function BlockControls({ block, menu, anchor }: BlockControlsProps) {
  const { node, view, getPos, dom, selected } = block;
  const editable = useCanWrite();
  const isHovered = useBlockHover(dom);
  const pos = editable && platform.getIsDesktop() && (isHovered || selected) ? getPos() : undefined;
  // Position 0 is valid, hence the test against undefined. A position past the document's end
  // would make resolve throw below.
  if (pos === undefined || pos > view.state.doc.content.size) return null;
  return (
    <>
      <div className="block-hover-button-warp">
        <BlockHandles view={view} getPos={getPos} node={node} />
      </div>
      {menu && anchor && (
        <HoverMenu menus={menu()} pos={view.state.doc.resolve(pos)} el={anchor} selected={selected} />
      )}
    </>
  );
}
