/*
 * Sets the zoom of the note's field, either to a given number or one step up or down from the
 * present one. The field's own style holds the zoom, so there is no second copy to keep in step. A
 * change also opens the zoom popover and sends an event to the editor.
 */
import { analyticsHelper, zoomCategory } from '../../base/analytics/analytics';
import { EventType } from '../../base/field/eventTypes';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { ReadingPlace } from '../../base/range/ReadingPlace';
import { showZoomPopover } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';

const steps = [0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];
const [lowest, highest] = [0.75, 2];

/** The next step from a zoom; one between two steps counts as the upper. */
export function stepFrom(zoom: number, direction: 1 | -1): number {
  // The 0.01 absorbs small rounding differences. From 0.8 the first match is 0.9, so up gives 1
  // and down gives 0.75.
  const at = steps.findIndex(step => zoom < step + 0.01);
  // A zoom above the whole table counts as 3; at either end of the table the step stays where it
  // is.
  const next = at < 0 ? 3 : (steps[at + direction] ?? steps[at]);
  // From 2 a step up finds 2.5 and is held at 2. These bounds apply to steps only, not to a number
  // given directly.
  return Math.min(Math.max(next, lowest), highest);
}

/** How large the note is shown. */
export class ZoomScale extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('ZoomScale', 'zoomscale');
  }

  override execCommand(_: string, value: unknown): boolean {
    const { context, field } = this.editor!;
    const { enabled, pending, isShownByHost } = context.fullsize ?? {};
    if (enabled || (pending && !isShownByHost)) return false;
    const isStep = value === '+' || value === '-';
    const zoom = isStep
      ? stepFrom(this.queryCommandValue(), value === '+' ? 1 : -1)
      : Number.parseFloat(String(value));
    // Text that is no number parses to NaN, fails both comparisons and is refused here.
    if (!(zoom > 0 && zoom < 10)) return false;
    analyticsHelper('accelerator', 'command+-', zoomCategory());
    dispatch(showZoomPopover({ zoom }));
    const place = new ReadingPlace(field);
    // The place must be noted before the zoom changes the layout and restored after it.
    place.note();
    field.style.setProperty('zoom', String(zoom));
    place.restore();
    this.editor!.dispatchEvent(EventType.ZOOM_CHANGED);
    // What follows the note as the page scrolls takes its new place.
    document.documentElement.scrollTop += 1;
    return true;
  }

  override queryCommandValue(): number {
    // Without a zoom in the style the parse gives NaN, which counts as 1.
    return Number.parseFloat(this.editor!.field.style.getPropertyValue('zoom')) || 1;
  }
}
