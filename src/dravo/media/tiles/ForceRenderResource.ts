/*
 * Redraws the file tiles of the note on demand and logs each one that was replaced. It keeps no
 * state, so the command is enabled at any time and has no value to report.
 */
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { logResource } from '../resources/logResource';
import { refreshSlug } from '../resources/refreshSlug';
import { allResources, isFileUI } from '../resources/resource';

/** Draws every tile again. That is no change of the note. */
export class ForceRenderResource extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('forceRenderResource', 'forceRenderResource');
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    // filter() builds a separate array first, so replacing tiles in the field doesn't disturb the
    // loop.
    for (const slug of allResources(editor.field).filter(isFileUI)) {
      // The refresh may yield no element; then there is nothing to log, and the loop goes on with
      // the next tile.
      const fresh = refreshSlug(slug, editor);
      if (fresh)
        logResource(editor, fresh.dataset.hash, `updating resource slug: ${fresh.tagName}`, this.command);
    }
    return true;
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): null {
    return null;
  }
}
