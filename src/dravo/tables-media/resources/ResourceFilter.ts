/*
 * Turns stored `vq-media` elements into the editor's slugs when content comes in, and back when it
 * goes out. Pasted pictures become slugs only if the editor's context already has a record of
 * them. The format in the context decides which way is taken.
 */
import { format } from '../../base/editor/format';
import { EventType } from '../../base/field/eventTypes';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  allResources,
  convertMediaToSlug,
  convertSlugToMedia,
  createMediaFromDict,
  dictForPasted,
} from './resource';

const pastedPictures = 'img:not(.vq-todo, .vq-crypt, .vq-richlink)';

/** Pictures and files between their stored form and that of the editor. */
export class ResourceFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.ResourceFilter');
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { context } = this.editor!;
    const found =
      context.format === format.VQML
        ? this.importStored(content)
        : context.format === format.CLIPBOARD && this.importPasted(content);
    if (found) this.editor!.dispatchEvent(EventType.RESOURCES_CHANGED);
  }

  private importStored(content: DocumentFragment): boolean {
    const stored = content.querySelectorAll('vq-media');
    for (const media of stored) {
      const hash = media.getAttribute('hash')?.toLowerCase();
      // The lower-case hash is both written back and used as the key, so element and lookup agree.
      if (hash) media.setAttribute('hash', hash);
      convertMediaToSlug(media, hash ? this.editor!.context.resources[hash] : undefined);
    }
    return stored.length > 0;
  }

  private importPasted(content: DocumentFragment): boolean {
    let isFound = false;
    for (const element of content.querySelectorAll(pastedPictures)) {
      const dict = dictForPasted(element, this.editor!);
      // An element without a record stays in the content as it was pasted.
      if (!dict) continue;
      const media = createMediaFromDict(dict);
      element.replaceWith(media);
      // Dropping the record's reference makes `convertMediaToSlug` create a new one, so the pasted
      // copy doesn't share its name with the original occurrence.
      convertMediaToSlug(media, { ...dict, reference: undefined });
      isFound = true;
    }
    return isFound;
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { format: target } = this.editor!.context;
    for (const slug of allResources(copy).reverse()) {
      // Stored output gets `vq-media` again, while client HTML keeps the `img` and loses only its
      // classes.
      if (target === format.VQML) convertSlugToMedia(slug);
      else if (target === format.CLIENT_HTML) slug.removeAttribute('class');
    }
  }
}
