/*
 * Clears the multirange, asks for a range at the given point and selects it; the result tells
 * whether there was such a range.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { createFromPoints, selectRange } from '../../base/range/rangePoints';

/** Puts the caret at a point of the view. */
export class CaretLocation extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('CaretLocation', 'caretlocation');
  }

  override execCommand(_: string, point?: { x: number; y: number }): boolean {
    if (!point) return false;
    // This happens before the lookup, so the multirange is gone even when the point yields no
    // range.
    this.editor!.multirange.clear();
    const range = createFromPoints(point.x, point.y);
    if (range) selectRange(range);
    return Boolean(range);
  }

  override queryCommandValue(): boolean {
    return false;
  }
}
