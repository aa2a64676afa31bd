import type { EditorView } from 'prosemirror-view';
import { platform } from '../../../base/config/platform';
import { rectInWindow } from '../../../base/geometry/domGeometry';
import { onFirstUse } from '../../onFirstUse';

/** Where a picker opens: at the cell's lower left corner. */
export function belowCell(view: EditorView, pos: number | undefined) {
  const element = pos === undefined ? null : view.nodeDOM(pos);
  if (!(element instanceof HTMLElement)) return null;
  const { left, bottom } = rectInWindow(element);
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

/**
 * A mouse that hits the cell's border asks for no picker. Within it there may be only the cell under the pointer: beside
 * the members in a tall row, or where the layer with the date isn't drawn yet.
 */
export function isOnCellEdge({ evt }: { evt: MouseEvent }): boolean {
  const { target, currentTarget, offsetX: x, offsetY: y } = evt;
  if (platform.getIsMobileClient() || target !== currentTarget) return false;
  const { clientWidth, clientHeight } = currentTarget as Element;
  return x < 0 || y < 0 || x >= clientWidth || y >= clientHeight;
}

/** The pickers of phones. */
export const withCellSheets = onFirstUse(() => import('../cellSheets')).use;
