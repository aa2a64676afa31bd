/*
 * Keeps the people that the host found and passes them to the waiting callback.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** The host's answer to a search for people. */
export class Lookup extends SingleCommand {
  constructor() {
    super('Lookup', 'lookup');
  }

  override queryCommandEnabled(): boolean {
    return this.editor!.config.lookup;
  }

  override execCommand(_: string, answer?: { data?: unknown[] | null }): boolean {
    const { lookup } = this.editor!.context;
    // A missing answer or null data becomes an empty list, and the callback is still called with
    // it.
    const data = answer?.data ?? [];
    lookup.data = data;
    lookup.callback?.(data);
    return true;
  }
}
