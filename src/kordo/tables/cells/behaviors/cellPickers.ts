import type { EditorView } from 'prosemirror-view';
import { platform } from '../../../base/config/platform';
import { onFirstUse } from '../../onFirstUse';

/** Where a picker opens: at the cell's lower left corner. */
export function belowCell(view: EditorView, pos: number | undefined) {
  const element = pos === undefined ? null : view.nodeDOM(pos);
  if (!(element instanceof HTMLElement)) return null;
  const { left, bottom } = element.getBoundingClientRect();
  return { xPosition: left, yPosition: bottom, $triggerDom: element };
}

/** A cell's items with what was picked since `before`: others may have changed the cell under its open picker. */
export function withPicks<Item>(
  now: readonly Item[],
  before: readonly Item[],
  picked: readonly Item[],
  nameOf: (item: Item) => string,
): Item[] {
  const isIn = (items: readonly Item[], item: Item) => items.some(other => nameOf(other) === nameOf(item));
  return [
    ...now.filter(item => isIn(picked, item) || !isIn(before, item)),
    ...picked.filter(item => !isIn(before, item) && !isIn(now, item)),
  ];
}

/** A mouse that hits the cell itself, and nothing in it, asks for no picker. */
export const isOnCellEdge = ({ evt }: { evt: MouseEvent }): boolean =>
  !platform.getIsMobileClient() && evt.target === evt.currentTarget;

/** The pickers of phones. */
export const withCellSheets = onFirstUse(() => import('../cellSheets')).use;
