/*
 * Answers both execution and a value query with the mouse recorder's current context menu record,
 * holding no state itself, and stays enabled wherever the selection is.
 */
import { mouseRecorder } from '../../base/input/mouseRecorder';
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Tells the host on what a menu was asked for last. */
export class Contextmenudom extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Contextmenudom', 'contextmenudom');
  }

  override execCommand(): unknown {
    return mouseRecorder.getContextMenuRecord();
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): unknown {
    return mouseRecorder.getContextMenuRecord();
  }
}
