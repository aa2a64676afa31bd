import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Whether a shared note is in touch with its server. */
export class Connection extends SingleCommand {
  constructor() {
    super('Connection', 'connection');
  }

  override queryCommandValue(): { connected: boolean } {
    return { connected: this.editor!.context.realtime.connected };
  }
}
