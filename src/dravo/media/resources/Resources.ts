import { isEmpty } from '../../base/dom/emptiness';
import { isBr } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import type { ResourceDict } from '../../base/editor/EditorContext';
import { emptyParagraph, paragraphFor } from '../../base/paragraphs/paragraph';
import type { CommandEvent } from '../../base/plugins/BasePlugin';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { normalize } from '../../base/range/normalize';
import { placeCaretAfter } from '../../base/range/rangePoints';
import { scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';
import { replaceSelection, selectedCells } from '../../base/range/selected';
import { besideLink } from '../../base/range/withWholeCard';
import { itemAllowed } from '../../base/structure/structureRules';
import { fetchMissing, isImageSlug } from '../images/imageSlug';
import { fitNewPictures } from '../images/naturalSize';
import { logResource } from './logResource';
import { refreshSlug } from './refreshSlug';
import {
  allResources,
  findByHash,
  findByRef,
  findByURL,
  fixSlugInTableDimensions,
  isFileUI,
  isImage,
  toDict,
} from './resource';
import { convertMediaToSlug, createMediaFromDict } from './slugs';
import { STATES } from './states';
import { variant } from './variants/variant';

interface ResourceAction extends ResourceDict {
  action?: 'insert' | 'update' | 'delete';
  originalURL?: string;
  justify?: string;
  beforeRef?: string;
  afterRef?: string;
}

const alignments = ['left', 'center', 'right'];

/** What a record says of the file itself, and not of its place in the note. */
const downloadFields = 'state progress downloaded hash mime url filename filesize thumbnailURL'.split(' ');

const sizes = ['width', 'height'];

/**
 * Hosts leave out what they have nothing for, or write null or an empty text. Only where they change the note does
 * null take a size away.
 */
const readAction = (entry: ResourceAction): ResourceAction =>
  Object.fromEntries(
    Object.entries(entry).filter(
      ([name, value]) => value !== '' && (value !== null || (!entry.state && sizes.includes(name))),
    ),
  );

/** By this the host adds, renews and removes the files of a note, and reads what there is. */
export class Resources extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  /** How far each file has come, by the reference of its slug. */
  private readonly downloads = new Map<string, ResourceDict>();
  /** The last that the host has told of each file that was cut or undone just then. */
  private missed = new Map<string, ResourceAction>();

  constructor() {
    super('Resources', 'resources');
  }

  private report(action: string, slug: HTMLElement): void {
    logResource(this.editor!, slug.dataset.hash, `${action} resource slug: ${slug.tagName}`);
  }

  /** How far a download has got is no change of the note. */
  private changesContent(entry: ResourceAction): boolean {
    if (entry.action === 'insert' || entry.action === 'delete') return true;
    return entry.action === 'update' && !entry.state && this.findElementsForDict(entry).length > 0;
  }

  override execCommand(_: string, value: ResourceAction | ResourceAction[]): boolean {
    const editor = this.editor!;
    const { stands, access } = editor.life;
    // A file that was on its way when a picture took the whole screen still belongs to the note.
    const takesFiles = !editor.readOnly || (stands && access.isEditable);
    const entries = [value]
      .flat()
      .filter(Boolean)
      .map(readAction)
      .filter(({ action }) => action === 'update' || takesFiles);
    const changes = entries.some(entry => this.changesContent(entry));
    const entersEditMode = !editor.inEditMode() && entries.some(({ action }) => action === 'insert');
    if (changes) editor.dispatchBeforeChange();
    if (entersEditMode) this.enterEditMode();
    const inserted: HTMLElement[] = [];
    for (const entry of entries) {
      if (entry.action === 'insert') {
        if (entry.pos === 'bottom') {
          editor.multirange.clear();
          editor.selection.placeCursorAtEnd();
        }
        inserted.push(this.add(entry));
      } else if (entry.action === 'update') this.update(entry);
      else if (entry.action === 'delete') this.remove(entry);
    }
    this.showInserted(inserted);
    if (entersEditMode) editor.field.blur();
    if (changes) editor.dispatchChange();
    return changes;
  }

  /** Where the writer was last, or else at the end: the focus alone would put the caret before all text. */
  private enterEditMode(): void {
    const editor = this.editor!;
    editor.enterEditMode({ range: true, focus: false });
    this.returnToPlace();
    editor.enterEditMode();
  }

  /** Who comes from a panel may have been in code or an open encrypted section, which hold no files. */
  private returnToPlace(): void {
    const editor = this.editor!;
    editor.returnToPlaceOrEnd();
    if (!this.queryCommandEnabled('', { action: 'insert' })) editor.selection.placeCursorAtEnd();
  }

  private async showInserted(slugs: HTMLElement[]): Promise<void> {
    const editor = this.editor!;
    const last = slugs.at(-1);
    if (!last) return;
    if (!isImage(last)) {
      editor.multirange.clear();
      placeCaretAfter(last);
      scrollSelectionIntoView(editor);
    } else last.scrollIntoView({ block: 'nearest' });
    const { scrollY } = window;
    const pictures = slugs.filter(slug => isImage(slug)) as HTMLImageElement[];
    await fitNewPictures(pictures, editor);
    // On a phone a picture takes its size once it has come: who reads elsewhere by then stays there.
    if (last.isConnected && isImage(last) && window.scrollY === scrollY)
      last.scrollIntoView({ block: 'nearest' });
  }

  private createSlug(dict: ResourceDict): HTMLElement {
    return convertMediaToSlug(createMediaFromDict(dict), dict, this.editor!);
  }

  add(entry: ResourceAction): HTMLElement {
    const editor = this.editor!;
    const { justify, beforeRef, afterRef } = entry;
    const slug = this.createSlug(entry);
    this.returnToPlace();
    const beside = findByRef(beforeRef || afterRef, editor.field);
    if (beside) beside[beforeRef ? 'before' : 'after'](slug);
    else {
      // Else it would stand before the picture on show: no line can be broken meanwhile.
      if (editor.readOnly) editor.lentSelection.giveBack();
      if (selectedCells(editor).length) replaceSelection(editor);
      const paragraph = paragraphFor(editor.getRange()?.startContainer);
      if (paragraph && !isEmpty(paragraph)) editor.execCommand('insertparagraph');
      if (justify && alignments.includes(justify)) editor.execCommand(`justify${justify}`);
      this.report('inserting', slug);
      this.insertAtCaret(slug);
    }
    fixSlugInTableDimensions(slug, editor);
    return slug;
  }

  private insertAtCaret(slug: HTMLElement): void {
    const { field } = this.editor!;
    // Else it could stand between two lines, in none of them.
    const range = normalize(this.editor!.getRange());
    if (range && field.contains(range.startContainer)) besideLink(range).insertNode(slug);
    else field.append(slug);
    for (const neighbour of [slug.nextSibling, slug.previousSibling]) if (isBr(neighbour)) neighbour.remove();
    placeCaretAfter(slug);
  }

  update(entry: ResourceAction): void {
    const editor = this.editor!;
    const slugs = this.findElementsForDict(entry);
    const key = entry.reference || entry.originalURL || entry.hash || '';
    if (slugs.length) this.missed.delete(key);
    else if (entry.state) this.keepMissed(key, entry);
    for (const slug of slugs) {
      this.keepDownload(slug, entry);
      const fresh = refreshSlug(slug, editor, entry);
      // It has come to the address where it was missing.
      if (isImageSlug(slug) && (!entry.state || entry.state === STATES.LOADED)) fetchMissing([slug], editor);
      if (!fresh) continue;
      this.report('updating', fresh);
      if (variant().fitsDrawnTiles && isFileUI(fresh)) fixSlugInTableDimensions(fresh, editor);
    }
  }

  private keepMissed(key: string, entry: ResourceAction): void {
    this.missed.set(key, { ...this.missed.get(key), ...entry });
    // By this a paste shows it.
    const record = this.editor!.context.resources[entry.hash ?? ''];
    if (record) for (const name of downloadFields) record[name] = entry[name] ?? record[name];
  }

  private keepDownload({ dataset: { reference = '' } }: HTMLElement, entry: ResourceAction): void {
    const download = { ...this.downloads.get(reference) };
    for (const name of downloadFields) {
      if (entry[name] === undefined) continue;
      // What comes without a state is a change, which a person may take back.
      if (entry.state) download[name] = entry[name];
      else delete download[name];
    }
    if (download.state) this.downloads.set(reference, download);
  }

  /** A step back in the history brings back slugs as they were then; the files have come all the same. */
  override handleAfterExecCommand({ command }: CommandEvent): void {
    if (command !== 'undo' && command !== 'redo') return;
    const { missed } = this;
    this.missed = new Map();
    for (const entry of missed.values()) this.update(entry);
    for (const slug of allResources(this.editor!.field)) {
      const { reference = '', state, url, hash } = slug.dataset;
      const download = this.downloads.get(reference);
      const isBehind =
        download &&
        Object.entries({ state, url, hash }).some(([name, value]) => (download[name] ?? value) !== value);
      if (isBehind) refreshSlug(slug, this.editor!, download);
    }
  }

  remove(entry: ResourceAction): void {
    for (const slug of this.findElementsForDict(entry)) {
      const paragraph = paragraphFor(slug);
      this.report('removing', slug);
      slug.remove();
      if (paragraph && !closest(paragraph, 'vq-table')?.isSameNode(paragraph) && isEmpty(paragraph))
        emptyParagraph(paragraph);
    }
  }

  findElementsForDict({ reference, originalURL, hash }: ResourceAction): HTMLElement[] {
    const { field } = this.editor!;
    if (reference) return [findByRef(reference, field) ?? []].flat();
    if (originalURL) return findByURL(originalURL, field);
    // Pictures of the client's own HTML may have none.
    return hash ? findByHash(hash, field) : [];
  }

  override queryCommandValue(_?: string, option?: unknown): ResourceDict[] {
    const { field, context } = this.editor!;
    const range = this.editor!.getRange();
    return allResources(field).map(slug => {
      const dict = toDict(slug, range);
      const { hash, url, mime, filename, filesize } = dict;
      if (hash) context.resources[hash] = { hash, url, mime, filename, filesize };
      if (option !== 'neighbors') return dict;
      const { previousElementSibling: before, nextElementSibling: after } = slug;
      if (before?.matches('.vq-media')) dict.prevNeighbour = toDict(before as HTMLElement, range);
      if (after?.matches('.vq-media')) dict.nextNeighbour = toDict(after as HTMLElement, range);
      return dict;
    });
  }

  /** A code block and an encrypted section hold no files. */
  override queryCommandEnabled(_: string, value?: ResourceAction | ResourceAction[]): boolean {
    const inserts = [value].flat().some(entry => entry?.action === 'insert');
    const range = this.editor!.getRange();
    return (
      !inserts ||
      !range ||
      selectedCells(this.editor!).length > 0 ||
      itemAllowed('RESOURCE', range.commonAncestorContainer)
    );
  }
}
