/*
 * Builds the cards that open over the page for a node's link or remark. Both are put together from
 * buttons that run the caller's callbacks, then go through one shared step that wires the pointer
 * events, appends the card to the body and, except on phones, places it by its node. These
 * functions only add elements; taking a card away is left to the callbacks.
 */
import { displayMarkup } from '../../base/richText/displayMarkup';
import { element, iconButton } from '../../base/ui/element';
import { mindMapIcons } from '../../base/ui/mindMapIcons';
import { i18n } from '../i18n';
import type { TreeLayout } from '../TreeLayout';

export interface ModalCallbacks {
  onOk(): void;
  onCancel(): void;
  onClose(): void;
  onMouseEnter(modal: Element): void;
  onMouseLeave(): void;
}

/**
 * Each callback is optional, and a button whose callback is absent does nothing. In both cards
 * onOk belongs to the edit button and onCancel to the remove button.
 */
export interface ModalOptions extends Partial<ModalCallbacks> {
  /** The node that it belongs to. */
  id: string;
  content: string;
  readOnly?: boolean;
}

/** How far a card reaches into the margin that belongs to its node. */
const overlap = 15;
const linkId = 'mindmap__modal';

export const containerIdName = (onPhone: boolean): string =>
  onPhone ? 'mindmap__mobileRemarkModal' : 'mindmap__remarkModal';

/** Below its node, which it overlaps a little, so that the pointer can cross over. */
function placeBelowNode(modal: HTMLElement, layout: TreeLayout, id: string): void {
  const rect = layout.renderer.viewOf(id)?.dragSection.getBoundingClientRect();
  if (!rect) return;
  const { clientWidth, clientHeight } = document.documentElement;
  // Keeps 8 pixels free at the sides: in a window 1000 wide, a card of 300 for a node at 900 goes
  // to 692. If the card is wider than the window, the left margin wins.
  const left = Math.max(8, Math.min(rect.left, clientWidth - modal.offsetWidth - 8));
  const isBelow = rect.bottom + modal.offsetHeight < clientHeight;
  // With a window 900 high and a card of 200, a node that ends at 600 gets it at 585. One from 760
  // to 800 has no room below, so its card goes above, at 575.
  const top = isBelow ? rect.bottom - overlap : rect.top - modal.offsetHeight + overlap;
  modal.style.left = `${left + window.scrollX}px`;
  modal.style.top = `${top + window.scrollY}px`;
}

function show(
  modal: HTMLElement,
  layout: TreeLayout,
  { id, onMouseEnter, onMouseLeave }: ModalOptions,
): void {
  modal.dataset.id = id;
  modal.addEventListener('click', event => event.stopPropagation());
  modal.addEventListener('mouseenter', () => onMouseEnter?.(modal));
  // A null relatedTarget means that the pointer has left the window rather than moved to another
  // element, and then onMouseLeave isn't called.
  modal.addEventListener('mouseleave', ({ relatedTarget }) => relatedTarget && onMouseLeave?.());
  // Has to come before the placing, since an element outside the page measures 0 wide and high.
  document.body.append(modal);
  if (!layout.onPhone) placeBelowNode(modal, layout, id);
}

/** Says where a node's link leads. */
export function showLinkModal(layout: TreeLayout, options: ModalOptions): void {
  const text = element('span', { id: `${linkId}-content`, title: options.content }, options.content);
  const buttons = element(
    'div',
    { id: `${linkId}-btngroup`, role: 'toolbar' },
    iconButton(mindMapIcons.pencil, i18n.getString('Node.edit'), { id: `${linkId}-ok` }, () =>
      options.onOk?.(),
    ),
    iconButton(mindMapIcons.trash, i18n.getString('Node.remove'), { id: `${linkId}-cancel` }, () =>
      options.onCancel?.(),
    ),
  );
  show(element('div', { id: linkId, class: 'mindmap__card' }, text, buttons), layout, options);
}

/** Shows a node's remark: a card on desktops, a sheet on phones. */
export function showRemarkModal(layout: TreeLayout, options: ModalOptions): void {
  const id = containerIdName(layout.onPhone);
  const content = element('div', { id: `${id}-content` });
  content.innerHTML = displayMarkup(options.content);
  const buttons = element(
    'div',
    { id: `${id}-btngroup`, role: 'toolbar' },
    iconButton(mindMapIcons.close, i18n.getString('Node.close'), { id: `${id}-close` }, () =>
      options.onClose?.(),
    ),
  );
  const remove = iconButton(mindMapIcons.trash, i18n.getString('Node.remove'), { id: `${id}-delete` }, () =>
    options.onCancel?.(),
  );
  const edit = iconButton(mindMapIcons.pencil, i18n.getString('Node.edit'), { id: `${id}-edit` }, () =>
    options.onOk?.(),
  );
  // On desktops in the order of the link's card.
  const tools = layout.onPhone ? [remove, edit] : [edit, remove];
  if (!options.readOnly) buttons.append(element('div', { id: `${id}-btnbox` }, ...tools));
  const parts = layout.onPhone ? [buttons, content] : [content, buttons];
  const modal = element(
    'div',
    { id, class: 'mindmap__card' },
    element('div', { id: `${id}-wrapper` }, ...parts),
  );
  show(modal, layout, options);
  if (!layout.onPhone) return;
  // The mask is a sibling of the sheet, not its child, so removing the sheet alone would leave it
  // behind.
  const mask = element('div', { id: `${id}-mask` });
  mask.addEventListener('click', event => {
    event.stopPropagation();
    options.onClose?.();
  });
  document.body.append(mask);
}
