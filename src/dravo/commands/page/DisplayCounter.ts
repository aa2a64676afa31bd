/*
 * Turns the character counter on or off by dispatching to the page store.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { showCounter } from '../../base/store/actions';
import { dispatch } from '../../base/store/pageStore';

/** Shows how many characters the note has, or stops to. */
export class DisplayCounter extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly activeOnRangeOutsideOfEditor = true;

  constructor() {
    super('DisplayCounter', 'displayCounter');
  }

  override execCommand(_: string, value?: unknown): boolean {
    // Only false and the text 'false' turn it off; a call without a value, or with null or 0,
    // turns it on.
    dispatch(showCounter(value !== false && value !== 'false'));
    return true;
  }
}
