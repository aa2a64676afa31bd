/*
 * Carries out the host's insert, update and delete actions on a note's resources, and answers
 * queries with a description of each. New and renewed elements both go through `createSlug`, so
 * they are built alike. Lookups rely on the data attributes that the slugs carry, and the editor's
 * context keeps a record by hash.
 */
import { isEmpty } from '../../base/dom/emptiness';
import { isBr, isElementNode } from '../../base/dom/nodeKinds';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { emptyParagraph, paragraphFor } from '../../base/paragraphs/paragraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { selectRange } from '../../base/range/rangePoints';
import { scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';
import {
  allResources,
  convertMediaToSlug,
  createMediaFromDict,
  createUid,
  dictFromElement,
  findByRef,
  toDict,
} from './resource';

interface ResourceAction extends ResourceDict {
  action?: 'insert' | 'update' | 'delete';
}

/** By this the host adds, renews and removes the pictures and files of a note, and reads what there is. */
export class Resources extends SingleCommand {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('Resources', 'resources');
  }

  override execCommand(_: string, value: ResourceAction | ResourceAction[]): boolean {
    const editor = this.editor!;
    const actions = [value].flat();
    // An update that carries a state, such as loading progress, is still applied below but raises
    // no change events, and doesn't make the result true. Updates without one count only if they
    // match an element.
    const changes = actions.some(
      entry =>
        entry.action === 'insert' ||
        entry.action === 'delete' ||
        (entry.action === 'update' && !entry.state && this.findElementsForDict(entry).length > 0),
    );
    const entersEditMode = !editor.inEditMode() && actions.some(({ action }) => action === 'insert');
    if (changes) editor.dispatchBeforeChange();
    if (entersEditMode) editor.enterEditMode({ range: true });
    for (const entry of actions) {
      if (entry.action === 'insert') this.add(entry);
      else if (entry.action === 'update') this.update(entry);
      else if (entry.action === 'delete') this.remove(entry);
    }
    if (entersEditMode) editor.field.blur();
    if (changes) editor.dispatchChange();
    return changes;
  }

  add(entry: ResourceAction): HTMLElement {
    const editor = this.editor!;
    const { hash, pos, justify, beforeRef, afterRef } = entry;
    // A record already known for this hash is kept.
    if (hash) editor.context.resources[hash] ??= entry;
    const slug = this.createSlug({ ...entry, reference: entry.reference ?? createUid() });
    const range = editor.getRange();
    // Puts the caret inside the field, which the later insertion at the range depends on.
    if (pos === 'bottom' || !range || !editor.field.contains(range.commonAncestorContainer))
      editor.placeCursorAtEnd();
    // `beforeRef` takes precedence over `afterRef`. If the neighbour isn't found, the slug goes in
    // at the caret.
    const beside = findByRef(beforeRef ?? afterRef, editor.field);
    if (beside) {
      if (beforeRef) beside.before(slug);
      else beside.after(slug);
      return slug;
    }
    const paragraph = paragraphFor(editor.getRange()?.startContainer);
    // A paragraph with content is split first, so the slug doesn't land in the middle of its text.
    if (paragraph && !isEmpty(paragraph)) editor.execCommand('insertparagraph');
    if (['left', 'center', 'right'].includes(justify)) editor.execCommand(`justify${justify}`);
    editor.getRange()!.insertNode(slug);
    // Removes the line break that an empty paragraph may have held, on whichever side of the slug
    // it ended up.
    for (const beside of [slug.previousSibling, slug.nextSibling]) if (isBr(beside)) beside.remove();
    const after = document.createRange();
    after.setStartAfter(slug);
    selectRange(after);
    // A picture's height may be known only after loading, so scrolling waits for that, and is
    // skipped if the slug has been removed meanwhile.
    slug.addEventListener('load', () => slug.isConnected && scrollSelectionIntoView(editor), { once: true });
    return slug;
  }

  private createSlug(dict: ResourceDict): HTMLElement {
    // `convertMediaToSlug` replaces the media element in its parent, so it needs one. The new slug
    // stays in this holder until the caller moves it.
    const holder = document.createElement('div');
    holder.append(createMediaFromDict(dict));
    return convertMediaToSlug(holder.firstElementChild!, dict);
  }

  update(entry: ResourceAction): void {
    for (const slug of this.findElementsForDict(entry)) {
      const known = Object.fromEntries(
        Object.entries(dictFromElement(slug)).filter(([, value]) => value !== null),
      );
      // Later spreads win: a known width of 100 and an entry with width 200 give 200. The old
      // timestamp comes along in `known`, so a mere renewal doesn't differ by the current time.
      const renewed = this.createSlug({ style: slug.getAttribute('style'), ...known, ...entry });
      // Equal markup leaves the element in place, along with anything that refers to it.
      if (renewed.outerHTML !== slug.outerHTML) slug.replaceWith(renewed);
    }
  }

  remove(entry: ResourceAction): void {
    for (const slug of this.findElementsForDict(entry)) {
      // Must be found before the removal, since a detached slug no longer has a paragraph around
      // it.
      const paragraph = paragraphFor(slug);
      slug.remove();
      if (isElementNode(paragraph) && isEmpty(paragraph)) emptyParagraph(paragraph);
    }
  }

  /**
   * A reference names one occurrence and gives at most one element. Otherwise the original URL, or
   * failing that the hash, may match several.
   */
  findElementsForDict({ reference, originalURL, hash }: ResourceAction): HTMLElement[] {
    const slugs = allResources(this.editor!.field);
    if (reference) return slugs.filter(slug => slug.dataset.reference === reference).slice(0, 1);
    return slugs.filter(({ dataset }) => (originalURL ? dataset.url === originalURL : dataset.hash === hash));
  }

  override queryCommandValue(_?: string, option?: unknown): ResourceDict[] {
    const { field, context } = this.editor!;
    const range = this.editor!.getRange();
    return allResources(field).map(slug => {
      const dict = toDict(slug, range);
      const { hash, url, mime, filename, filesize } = dict;
      // Each query overwrites the context's record with what the element says now, unlike `add`,
      // which keeps an existing one.
      context.resources[hash] = { hash, url, mime, filename, filesize };
      if (option !== 'neighbors') return dict;
      const { previousElementSibling: before, nextElementSibling: after } = slug;
      // Element siblings skip text, so two pictures with words between them still count as
      // neighbours.
      if (before?.matches('.vq-media')) dict.prevNeighbour = toDict(before as HTMLElement, range);
      if (after?.matches('.vq-media')) dict.nextNeighbour = toDict(after as HTMLElement, range);
      return dict;
    });
  }
}
