/*
 * Turns the recorded pointer position into a range and restores it as the selection.
 */
import { mouseRecorder } from '../../base/input/mouseRecorder';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { createFromPoints } from '../../base/range/rangePoints';

/** Puts the caret where the pointer was last. */
export class Setrangeincurrmouse extends SingleCommand {
  constructor() {
    super('Setrangeincurrmouse', 'setRangeInCurrMouse');
  }

  override execCommand(): boolean {
    const { clientX, clientY } = mouseRecorder.getPos();
    const range = clientX === undefined || clientY === undefined ? null : createFromPoints(clientX, clientY);
    // False leaves the selection as it was: no position recorded yet, no range at that point, or a
    // point outside this editor's field.
    if (!range || !this.editor!.field.contains(range.startContainer)) return false;
    this.editor!.restoreRange(range);
    return true;
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): boolean {
    return true;
  }
}
