import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Shows the note as something to compare, not to edit. */
export class DiffMode extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('DiffMode', 'diffmode');
  }

  override execCommand(): boolean {
    this.editor!.readOnly = true;
    this.editor!.leaveEditMode();
    return true;
  }
}
