import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Whether the note holds what hasn't been read by the host. */
export class Changes extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Changes', 'changes');
  }

  override queryCommandValue(): boolean {
    return this.editor!.dirty || this.editor!.isModified();
  }
}
