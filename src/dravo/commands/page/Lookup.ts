import { SingleCommand } from '../../base/plugins/SingleCommand';

/** The host's answer to a search for people. */
export class Lookup extends SingleCommand {
  constructor() {
    super('Lookup', 'lookup');
  }

  override queryCommandEnabled(): boolean {
    return this.editor!.config.lookup;
  }

  override execCommand(_: string, { data = [] }: { data?: unknown[] }): boolean {
    const { lookup } = this.editor!.context;
    lookup.data = data;
    lookup.callback?.(data);
    return true;
  }
}
