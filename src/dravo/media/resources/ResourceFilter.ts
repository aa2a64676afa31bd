/*
 * Converts resources as content enters and leaves the field, and fits them to their place after
 * edits. Incoming content goes one of three ways by the context's format: stored markup, the
 * client's HTML, or anything else, which is handled as clipboard HTML. Outgoing copies become
 * stored media elements or client elements by that same format. Registration sets the client
 * before the load handler can ask for the variant.
 */
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isEditorElement } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { format } from '../../base/editor/format';
import { EventType } from '../../base/field/eventTypes';
import { BasePlugin, type DomUpdateEvent } from '../../base/plugins/BasePlugin';
import { isImageSlug, removeOverlay } from '../images/imageSlug';
import { fitNewPictures } from '../images/naturalSize';
import { allResources, fixResourceInTableDimensions, fixSlugInTableDimensions, isFileUI } from './resource';
import {
  convertClientElementToSlug,
  convertClipboardElementToSlug,
  convertMediaToSlug,
  convertSlugToClientElement,
  convertSlugToMedia,
  findResourcesInClipboardHtml,
} from './slugs';
import { setClient, variant } from './variants/variant';

/** Pictures and files between their stored form and that in which they are edited. */
export class ResourceFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.ResourceFilter');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    setClient(editor.config.client);
    editor.on(EventType.CONTENT_LOADED, () => this.fitDrawnTiles());
  }

  private fitDrawnTiles(range?: Range): void {
    const { editor } = this;
    if (!editor || !variant().fitsDrawnTiles) return;
    // Without a range, as after loading, every file tile is fitted; with one, only those that it
    // touches.
    for (const slug of allResources(editor.field))
      if (isFileUI(slug) && (range?.intersectsNode(slug) ?? true)) fixSlugInTableDimensions(slug, editor);
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (this.convertAll(content) > 0) this.editor!.dispatchEvent(EventType.RESOURCES_CHANGED);
  }

  /** How many resources the content brought. */
  private convertAll(content: DocumentFragment): number {
    const editor = this.editor!;
    const { context } = editor;
    if (context.format === format.VQML) return this.showStored(content);
    if (context.format === format.CLIENT_HTML) {
      const found = variant().findResourcesInClientHtml(content);
      for (const element of found) convertClientElementToSlug(element as HTMLElement, editor);
      return found.length;
    }
    const pasted = findResourcesInClipboardHtml(content, context);
    // The filter does the converting as it goes; elements for which the conversion gives nothing
    // truthy aren't counted.
    return pasted.filter(element => convertClipboardElementToSlug(element, context, editor)).length;
  }

  private showStored(content: DocumentFragment): number {
    const stored = content.querySelectorAll('vq-media');
    for (const media of stored) {
      const hash = media.getAttribute('hash')?.toLowerCase();
      // What can't be found again isn't drawn, and so stays as it is.
      if (!hash || !media.getAttribute('type')) continue;
      // The lower-case hash is written back so that markup and record lookup use one key: A1
      // becomes a1 in both.
      media.setAttribute('hash', hash);
      const { resources } = this.editor!.context;
      // Only own keys count, so a hash that happens to spell an inherited property name finds no
      // record and gives null.
      convertMediaToSlug(media, Object.hasOwn(resources, hash) ? resources[hash] : null, this.editor!);
    }
    // Elements skipped above are counted too, so the change event also goes out for content in
    // which nothing was drawn.
    return stored.length;
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { context } = this.editor!;
    for (const slug of allResources(copy).reverse()) {
      // The overlay goes before the conversion, while the slug is still there to find it by.
      removeOverlay(slug);
      // A file of which the host told no type would be stored as the picture of its tile.
      if (slug.dataset.hash) slug.dataset.type ||= 'application/octet-stream';
      if (context.format === format.VQML) convertSlugToMedia(slug);
      else convertSlugToClientElement(slug, context);
    }
  }

  override cleanContentsHtml(markup: string): string {
    if (this.editor!.context.format !== format.CLIENT_HTML) return markup;
    return variant().formatForExport(markup).replace(zeroWidthSpace, '');
  }

  override handleDomUpdate({ range, paste }: DomUpdateEvent): void {
    const editor = this.editor!;
    this.fitDrawnTiles(range);
    // Columns that a person has sized are left alone unless a file has come into a cell.
    const files = [...editor.field.querySelectorAll('vq-table .vq-media-file')];
    // One touched file in a table is enough to refit the resources of the whole editor.
    if (files.some(slug => range.intersectsNode(slug))) fixResourceInTableDimensions(editor);
    const container = range.commonAncestorContainer;
    // A range within a single text node can hold no picture, so it ends here as well.
    if (!paste || !(container instanceof Element)) return;
    // Files, check boxes and lists of tasks are pictures only here.
    const pictures = [...container.querySelectorAll('img')].filter(
      image => range.comparePoint(image, 0) === 0 && (isImageSlug(image) || !isEditorElement(image)),
    );
    // Not awaited: pictures may take long to load or never come, and the edit must not wait for
    // them.
    void fitNewPictures(pictures, editor);
  }
}
