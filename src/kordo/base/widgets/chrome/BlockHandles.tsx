/*
 * Chooses and draws the handle at a block's edge. On desktop an empty paragraph gets the insert
 * button, which hands over to blockHandleMenuAction, or nothing inside a table; other blocks get
 * the drag handle, which selects the block. Both handles keep their mouseup from handlers further
 * up.
 */
import type { Node } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { memo, useEffect, useRef } from 'react';
import { commonIcons } from '../../../../common/ui/icons/commonIcons';
import { Icon } from '../../../../common/ui/icons/Icon';
import { platform } from '../../config/platform';
import { pluginKeys } from '../../editor/pluginKeys';
import { kordoL10n } from '../../l10n/localizer';
import { isPressedIn } from '../../page/mouseDownTracker';
import { selectBlock } from '../../views/blockActions';
import { blockHandleMenuAction } from './blockHandleMenuAction';

export interface BlockHandlesProps {
  view: EditorView;
  getPos: () => number | undefined;
  node: Node;
  draggable?: boolean;
  inTable?: boolean;
}

function InsertHandle({ view, getPos }: Pick<BlockHandlesProps, 'view' | 'getPos'>) {
  // The position is read at the press, not at render, since edits elsewhere may have moved the
  // block. If it is undefined, the action falls back to the position in the plugin's state.
  const open = () => blockHandleMenuAction(pluginKeys.insertMenu, view, getPos());
  return (
    <button
      type="button"
      className="block-insert-handle"
      contentEditable={false}
      draggable={false}
      tabIndex={-1}
      aria-label={kordoL10n.t('Table insert').trim()}
      onMouseDown={event => event.preventDefault()}
      onMouseUp={event => {
        event.stopPropagation();
        // React's stopPropagation doesn't stop other native listeners on the node where React
        // listens; this does.
        event.nativeEvent.stopImmediatePropagation();
        // Only the main button, 0, opens the menu.
        if (!event.button && isPressedIn(event.currentTarget)) open();
      }}
    >
      <Icon icon={commonIcons.plus} size={16} />
    </button>
  );
}

/**
 * Selects on the press, again 20 ms later and once more on a release that isPressedIn accepts. The
 * press isn't cancelled, as that would keep the browser from starting a drag.
 */
function DragHandle({ view, getPos, draggable }: Pick<BlockHandlesProps, 'view' | 'getPos' | 'draggable'>) {
  const element = useRef<HTMLDivElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Without this, the delayed selection could still run after the handle is gone.
  useEffect(() => () => clearTimeout(timer.current), []);
  const select = () => selectBlock({ view, getPos });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a block is selected and moved by the keyboard without it.
    <div
      ref={element}
      className="block-drag-handle"
      contentEditable={false}
      draggable={draggable && platform.getIsDesktop()}
      onMouseDown={() => {
        select();
        // The browser answers the press by moving the selection into the text: the block takes it back.
        timer.current = setTimeout(select, 20);
      }}
      onMouseUp={event => {
        if (isPressedIn(element.current)) select();
        event.stopPropagation();
        event.nativeEvent.stopImmediatePropagation();
      }}
    >
      <Icon icon={commonIcons.drag} size={16} />
    </div>
  );
}

/** What stands at a block's left edge: an empty paragraph's button that inserts, any other block's handle. */
export const BlockHandles = memo(function BlockHandles({
  view,
  getPos,
  node,
  draggable = true,
  inTable = false,
}: BlockHandlesProps) {
  // Off desktop this is false even for an empty paragraph, which then gets a drag handle that
  // can't be dragged.
  const isEmptyParagraph = platform.getIsDesktop() && node.type.name === 'p' && node.content.size === 0;
  if (!isEmptyParagraph) return <DragHandle view={view} getPos={getPos} draggable={draggable} />;
  return inTable ? null : <InsertHandle view={view} getPos={getPos} />;
});
