/*
 * Makes the tile of every file in the field anew from the data on its element, and logs each one
 * that was renewed. The way is the same as in `FindBlock`: element to dict, dict to media, media
 * to a new slug that replaces the old one.
 */
import { getLogger } from '../../../common/log/loggers';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { renewSlug } from '../resources/renewSlug';
import { allResources, dictFromElement, isFileUI } from '../resources/resource';
import { convertMediaToSlug, createMediaFromDict } from '../resources/slugs';

/** Draws every tile again. That is no change of the note. */
export class ForceRenderResource extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('forceRenderResource', 'forceRenderResource');
  }

  override execCommand(): boolean {
    const { field, config } = this.editor!;
    for (const slug of allResources(field).filter(isFileUI)) {
      // Values that are null are left out, so they count as not given. The style is read from the
      // element itself, to carry its look over.
      const known = Object.entries(dictFromElement(slug)).filter(([, value]) => value !== null);
      const dict = { ...Object.fromEntries(known), style: slug.getAttribute('style') ?? undefined };
      // A tile that wasn't renewed gets no entry in the log.
      if (!renewSlug(slug, convertMediaToSlug(createMediaFromDict(dict), dict, this.editor!))) continue;
      getLogger('forceRenderResource').info(
        JSON.stringify({
          client: `wj_${config.client}`,
          note_guid: config.note.guid,
          resource_hash: slug.dataset.hash,
          action: `updating resource slug: ${slug.tagName}`,
        }),
      );
    }
    // True even if no tile was renewed.
    return true;
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override queryCommandValue(): null {
    return null;
  }
}
