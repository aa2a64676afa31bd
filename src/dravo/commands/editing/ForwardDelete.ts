/*
 * Hands the call on to the delete command; forward comes last, so it wins over the caller's
 * options.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';

/** Deletes what follows the caret. */
export class ForwardDelete extends SingleCommand {
  constructor() {
    super('ForwardDelete', 'forwarddelete');
  }

  override execCommand(_: string, value?: unknown, options?: object): boolean {
    return this.editor!.execCommand('delete', value, { ...options, forward: true }, true);
  }
}
