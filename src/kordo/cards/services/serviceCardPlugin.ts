import type { Node as DocNode } from 'prosemirror-model';
import { NodeSelection, Plugin, PluginKey } from 'prosemirror-state';
import { addressRuns } from '../../../common/trust/addresses';
import { findAncestorNode } from '../../base/document/findNodes';
import { HostNotifier } from '../../base/host/hostNotifier';
import { spareBlock } from '../../base/views/blockActions';
import { oncePerPress } from '../../base/views/oncePerPress';
import { getMouseButton, MouseButton } from '../mouseButton';

/** A card for something that another service keeps: a meeting, a file, a place. */
export interface ServiceCard {
  /** The node's type, and the `type` attribute of the card's body. */
  type: string;
  containerClass: string;
  /** Class of the room around the body; a press there is none on the card. */
  innerClass?: string;
  linkOf: (attrs: DocNode['attrs']) => string | null | undefined;
  /** Taps open the card on these clients, clicks don't. */
  onlyTaps?: () => boolean;
}

export function openCardLink(href: string | null | undefined): void {
  if (href && !addressRuns(href)) HostNotifier.send('openLink', { action: 'open', module: 'link', href });
}

/** Opens a card's link at a click, a tap, and a click in a note that can't be edited. */
export function serviceCardPlugin({
  type,
  containerClass,
  innerClass,
  linkOf,
  onlyTaps,
}: ServiceCard): Plugin {
  const bodySelector = `[type="${type}"]`;
  const around = [containerClass, innerClass].filter(Boolean).map(name => `.${name}`);
  const isBeside = (target: Element) =>
    target.closest('.block-insert-handle, .block-drag-handle, [vq-hover-menu="true"]') !== null ||
    (target.closest(around.join()) !== null && target.closest(bodySelector) === null);

  const click = (node: DocNode | null | undefined, event: MouseEvent): boolean => {
    const button = getMouseButton(event);
    if (button !== MouseButton.Left && button !== MouseButton.Middle) return false;
    if (node?.type.name !== type || isBeside(event.target as Element)) return false;
    // The tap opens it: in a note that can't be edited, its click is no denied action.
    if (onlyTaps?.()) return event.type === 'click';
    oncePerPress(event, () => openCardLink(linkOf(node.attrs)));
    return true;
  };
  return new Plugin({
    key: new PluginKey(type),
    props: {
      handleClickOn(view, _pos, node, _nodePos, event, direct) {
        if (!direct || !click(node, event)) return false;
        spareBlock(view);
        return true;
      },
      handleReadOnlyClick(view, event) {
        const found = view.posAtCoords({ left: event.clientX, top: event.clientY });
        if (!found) return false;
        const $pos = view.state.doc.resolve(found.inside >= 0 ? found.inside : found.pos);
        const isCard = (node: DocNode | null | undefined) => node?.type.name === type;
        return click(isCard($pos.nodeAfter) ? $pos.nodeAfter : findAncestorNode($pos, isCard), event);
      },
      handleTap(view, { target, srcEvent }) {
        const body = target instanceof Element ? target.closest(bodySelector) : null;
        if (!body) return false;
        // The body is the only thing inside its block.
        const pos = view.posAtDOM(body, 0);
        const node = pos >= 0 ? view.state.doc.nodeAt(pos) : null;
        if (node?.type.name !== type) return true;
        view.dispatch(view.state.tr.setSelection(NodeSelection.create(view.state.doc, pos)));
        oncePerPress(srcEvent, () => openCardLink(linkOf(node.attrs)));
        return true;
      },
    },
  });
}
