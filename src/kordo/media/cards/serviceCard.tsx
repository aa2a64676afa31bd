/*
 * Holds what the cards of other services share: the frame with handle, menu and border, the basic
 * menu items, the node view factory, and the plugin that opens a card's link. CardFrame writes the
 * node's type into the body's `type` attribute, and the plugin finds the body by that attribute,
 * so both must be given the same name. Clicks and taps come in by different handlers but end in
 * openCardLink.
 */
import type { Node as DocNode } from 'prosemirror-model';
import { NodeSelection, Plugin, PluginKey } from 'prosemirror-state';
import type { NodeViewConstructor } from 'prosemirror-view';
import { type ComponentType, type ReactNode, useState } from 'react';
import { addressRuns } from '../../../common/trust/addresses';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { useStoreValue } from '../../base/store/useStoreValue';
import { findAncestorNode } from '../../base/utils/docUtils';
import { getMouseButton, MouseButton } from '../../base/utils/mouseButton';
import { BaseNodeView, type NodeViewRecord } from '../../base/views/BaseNodeView';
import { type BlockPlace, copyBlock, deleteBlock } from '../../base/views/blockActions';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../base/widgets/chrome/BlockHandles';
import { commentMenuItem } from '../../base/widgets/chrome/blockComments';
import { HoverMenu, type HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { useBlockHover } from '../../base/widgets/chrome/useBlockHover';
import './cards.css';

/** A card for something that another service keeps: a meeting, a file, a place. */
export interface ServiceCard {
  /** The node's type, and the `type` attribute of the card's body. */
  type: string;
  /**
   * Joins `innerClass` in telling the room around the body from the body itself.
   */
  containerClass: string;
  /** Class of the room around the body; a press there is none on the card. */
  innerClass?: string;
  /**
   * Gets the node's attributes and picks the address that is handed to openCardLink.
   */
  linkOf: (attrs: DocNode['attrs']) => string | null | undefined;
  /** Taps open the card on these clients, clicks don't. */
  onlyTaps?: () => boolean;
}

export function openCardLink(href: string | null | undefined): void {
  // The host opens the address, not the web view. One that addressRuns reports is dropped here
  // without a message, for clicks and taps alike.
  if (!addressRuns(href)) HostNotifier.send('openLink', { action: 'open', module: 'link', href });
}

/**
 * The ids come from the caller so that a card can leave gaps for items of its own: OnlineVideo
 * passes 1 and 3 and gives 2 to its link item.
 */
interface MenuTexts {
  copyId: string;
  copyTip: string;
  deleteId: string;
  deleteTip: string;
}

/**
 * The order is part of the contract: OnlineVideo takes the first item as the copy item and puts
 * its own after it.
 */
export function serviceCardMenu(block: BlockPlace, texts: MenuTexts): HoverMenuItem[] {
  return [
    {
      id: texts.copyId,
      tip: texts.copyTip,
      icon: hoverMenuIcons.copy,
      eventLabel: 'copy_block',
      action: () => copyBlock(block),
    },
    {
      id: texts.deleteId,
      tip: texts.deleteTip,
      icon: hoverMenuIcons.del,
      eventLabel: 'delete_block',
      action() {
        deleteBlock(block);
        // Deleting from the menu shouldn't cost the user the editor's focus, so it is given back
        // last.
        block.view.focus();
      },
    },
    ...commentMenuItem(block),
  ];
}

/** The frame of a card: its handle, its menu, and the body that `children` fill. */
export function CardFrame(props: {
  block: NodeViewRecord;
  type: string;
  innerClass?: string;
  menu: () => HoverMenuItem[];
  children: ReactNode;
}) {
  const { block, type, innerClass = '', menu, children } = props;
  const { node, view, dom, selected, getPos, decorations } = block;
  // State and not a ref: the menu needs the element, and setting it draws the frame again. In the
  // first pass it is null and the menu is left out.
  const [body, setBody] = useState<HTMLDivElement | null>(null);
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const isHovered = useBlockHover(dom);
  const pos = getPos();
  // The node may be gone or its position stale when this draws, and resolving a position past the
  // document's end throws. The hooks stand above, since they must run in every pass.
  if (pos === undefined || pos > view.state.doc.content.size) return null;
  const hasControls = editable && platform.getIsDesktop() && (isHovered || selected);
  return (
    <>
      {hasControls && (
        <div className="block-hover-button-warp">
          <BlockHandles view={view} getPos={getPos} node={node} />
        </div>
      )}
      {hasControls && body && (
        <HoverMenu menus={menu()} pos={view.state.doc.resolve(pos)} el={body} selected={selected} />
      )}
      <NodeAwareness decorations={decorations} />
      <div className={`kordo-block-inner service-card ${innerClass} ${selected ? 'selected' : ''}`}>
        <BlockBorder node={node} selected={selected} />
        <div ref={setBody} {...{ type }} className="service-card-body">
          {children}
        </div>
      </div>
    </>
  );
}

/**
 * Takes the component and class first and returns the constructor that ProseMirror calls for each
 * node.
 */
export const cardNodeView =
  (component: ComponentType<any>, className: string): NodeViewConstructor =>
  (node, view, getPos, decorations) =>
    new BaseNodeView({
      node,
      view,
      getPos,
      decorations,
      component,
      domAttrs: { class: className, contenteditable: 'false', spellcheck: 'false' },
    });

/** Opens a card's link at a click, a tap, and a click in a note that can't be edited. */
export function serviceCardPlugin({
  type,
  containerClass,
  innerClass,
  linkOf,
  onlyTaps,
}: ServiceCard): Plugin {
  const bodySelector = `[type="${type}"]`;
  // Without an inner class only the container's selector remains. Joined by a comma, the two match
  // an element inside either.
  const around = [containerClass, innerClass].filter(Boolean).map(name => `.${name}`);
  const isBeside = (target: Element) =>
    target.closest('.block-insert-handle, .block-drag-handle, [vq-hover-menu="true"]') !== null ||
    (target.closest(around.join()) !== null && target.closest(bodySelector) === null);

  // False leaves the event to other handlers. Left and middle button both open the card, unless
  // the client wants taps only, the node is of another type, or the press fell on a handle, a menu
  // or the room around the body.
  const click = (node: DocNode | null | undefined, event: MouseEvent): boolean => {
    const button = getMouseButton(event);
    if (button !== MouseButton.Left && button !== MouseButton.Middle) return false;
    if (onlyTaps?.() || node?.type.name !== type || isBeside(event.target as Element)) return false;
    openCardLink(linkOf(node.attrs));
    return true;
  };
  return new Plugin({
    key: new PluginKey(type),
    props: {
      // ProseMirror calls this for the outer nodes, too; `direct` limits it to the innermost one.
      handleClickOn: (_view, _pos, node, _nodePos, event, direct) => direct && click(node, event),
      handleReadOnlyClick(view, event) {
        const found = view.posAtCoords({ left: event.clientX, top: event.clientY });
        if (!found) return false;
        // `inside` is the position before the node that was hit, so the card is then `nodeAfter`;
        // it is -1 when no inner node was hit. If the card isn't right there, the ancestors are
        // searched.
        const $pos = view.state.doc.resolve(found.inside >= 0 ? found.inside : found.pos);
        const isCard = (node: DocNode | null | undefined) => node?.type.name === type;
        return click(isCard($pos.nodeAfter) ? $pos.nodeAfter : findAncestorNode($pos, isCard), event);
      },
      handleTap(view, { target }) {
        const body = target instanceof Element ? target.closest(bodySelector) : null;
        if (!body) return false;
        // The body is the only thing inside its block.
        const pos = view.posAtDOM(body, 0);
        const node = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
        // The tap did hit a body of this type, so it counts as handled even though no matching
        // node was found and nothing opens.
        if (node?.type.name !== type) return true;
        // The card is selected before the host is asked to open its link.
        view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
        openCardLink(linkOf(node.attrs));
        return true;
      },
    },
  });
}
