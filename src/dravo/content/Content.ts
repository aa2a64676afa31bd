import { browserChecks } from '../../common/dom/browserChecks';
import { errorPlace } from '../../common/log/errorText';
import { isBlockNode } from '../base/dom/nodeKinds';
import { getAncestor, nodeAt, pathOf } from '../base/dom/walkNodes';
import { inWindow } from '../base/dom/zoom';
import type { ResourceDict } from '../base/editor/EditorContext';
import { type ContentFormat, format } from '../base/editor/format';
import { EventType } from '../base/field/eventTypes';
import { loc } from '../base/l10n/loc';
import { BasePlugin } from '../base/plugins/BasePlugin';
import { normalize } from '../base/range/normalize';
import { selectFromInfo, selectRange } from '../base/range/rangePoints';
import { insertAt } from '../base/range/saveCursor';
import { caretBox } from '../base/range/scrollSelectionIntoView';
import { showToast } from '../base/store/uiHelpers';
import { copy } from './clipboard/copy';
import { type CryptInfo, getDirtyCrypto, updateCryptNodes } from './crypt/crypto';
import { keepCaretInLine } from './keepCaret';

interface ContentRequest {
  /** A format; "html" is the client's; without one, the stored note. */
  type?: string;
  content: string;
  resources?: Record<string, ResourceDict>;
  /** The load is a change that can be undone. */
  allowUndo?: boolean;
  /** Not into a note that is read-only. */
  editableOnly?: boolean;
}

interface ContentQuery {
  type?: string;
  /** Marks the selection in the answer. */
  saveSelection?: boolean;
  cryptInfo?: CryptInfo[];
  resetChangesState?: boolean;
}

interface ContentResult {
  success: boolean;
  value?: string;
  syncMetadata?: unknown;
  cryptInfo?: CryptInfo[];
}

const selectionStart = '--vq-sel-start';
const selectionEnd = '--vq-sel-end';

const asRequest = (value: string | ContentRequest): Partial<ContentRequest> =>
  typeof value === 'string' ? { content: value } : (value ?? {});

const formatOf = (type: string | undefined): ContentFormat =>
  type === 'html' ? format.CLIENT_HTML : ((type || format.VQML) as ContentFormat);

/** The client's HTML without the note element around it. */
function unwrapClientHtml(content: string, empty: string): string {
  const wrapper = '<div id="vq-note">';
  if (content.includes(wrapper)) return content.replace(wrapper, '').replace(/<\/div>\s*$/, '');
  return content.includes('<div id="vq-note"/>') ? empty : content;
}

/** Loads a note into the field, and gives it back. */
export class Content extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private load = 0;

  constructor() {
    super('dravo.commands.Content');
  }

  override isSupportedCommand(name: string): boolean {
    return name === 'content';
  }

  override execCommand(_name: string, value: string | ContentRequest): boolean {
    const editor = this.editor!;
    const { context, config } = editor;
    const { type, content, resources, allowUndo, editableOnly } = asRequest(value);
    if (typeof content !== 'string' || (editor.readOnly && editableOnly)) return false;
    editor.multirange.clear();
    context.format = formatOf(type);
    Object.assign(context.resources, resources);
    const isClientHtml = context.format === format.CLIENT_HTML;
    if (allowUndo) editor.dispatchBeforeChange();
    const keepWriter = this.keepWriter();
    try {
      editor.setHtml(isClientHtml ? unwrapClientHtml(content, config.defaults.html) : content);
      const wasUnreadable = editor.life.state === 'unreadable';
      editor.life.stand();
      if (wasUnreadable && editor.life.access.isEditable) editor.execCommand('active', true);
    } catch (error) {
      this.refuse(error);
      return false;
    }
    if (allowUndo) editor.dispatchChange();
    else editor.undoRedo?.refreshCurrentState();
    if (!this.restoreSelection()) keepWriter?.();
    this.waitForImages();
    editor.updateEmpty();
    if (!allowUndo) editor.undoRedo?.refreshCurrentState();
    return true;
  }

  /** Locks the page, whatever the host says of it, and says why. */
  private refuse(error: unknown): void {
    this.log.severe('a note could not be read:', errorPlace(error));
    const { life } = this.editor!;
    const { isEditable } = life.access;
    life.fail();
    this.editor!.execCommand('active', false);
    // For the note that comes next.
    life.access.setByHost(isEditable);
    showToast({ type: 'error', messageText: loc.t('unreadable-note'), timeout: 30 });
  }

  /** Who writes in the note goes on there, at the same height of the window, when the host has a newer copy. */
  private keepWriter(): (() => void) | undefined {
    const { editor } = this;
    const range = editor!.isFocused() ? editor!.getRange() : null;
    if (!range || !editor!.field.contains(range.startContainer)) return;
    const before = caretBox(range);
    const caret = keepCaretInLine(editor!.field, range);
    const goOn = () => {
      const now = caret();
      if (!now) {
        // In Safari it would be left between two lines.
        selectFromInfo({ container: editor!.field, offset: 0 });
        return;
      }
      const after = caretBox(selectRange(now));
      if (before && after) window.scrollBy(0, inWindow(after).top - inWindow(before).top);
    };
    if (!browserChecks.isWebKit || !editor!.context.isComposing) return goOn;
    // Before the input method has heard that its word was left, it would write that once more.
    const goOnIfNowhere = () => document.activeElement === document.body && goOn();
    return () => editor!.life.setTimeout(goOnIfNowhere, 100);
  }

  /** Selects what was selected when the note was saved, at the same height of the window. */
  private restoreSelection(): boolean {
    const { field } = this.editor!;
    const [start, end] = [selectionStart, selectionEnd].map(name =>
      field.querySelector<HTMLElement>(`span[style^="${name}:"]`),
    );
    if (!start || !end) return false;
    const savedTop = Number.parseFloat(end.style.getPropertyValue(selectionEnd)) || 0;
    window.scrollTo(window.scrollX, window.scrollY + end.getBoundingClientRect().top - savedTop);
    const range = document.createRange();
    range.setStartBefore(start);
    range.setEndBefore(end);
    for (const marker of [start, end]) {
      const line = getAncestor(marker, isBlockNode);
      marker.remove();
      // Marks that stood between blocks were given a line.
      if (line?.matches('div') && !line.firstChild) line.remove();
    }
    selectRange(normalize(range));
    return true;
  }

  /** The note counts as loaded once each of its pictures has come, or has failed to. */
  waitForImages(): void {
    this.load += 1;
    const { load } = this;
    const images = this.editor!.field.querySelectorAll<HTMLImageElement>('img.vq-media');
    let waiting = images.length;
    const settle = () => {
      waiting -= 1;
      if (waiting <= 0) setTimeout(() => load === this.load && this.dispatchContentLoaded());
    };
    if (!waiting) settle();
    for (const image of images)
      if (!image.hasAttribute('src') || image.naturalWidth || image.naturalHeight) settle();
      else for (const end of ['load', 'error']) image.addEventListener(end, settle, { once: true });
  }

  dispatchContentLoaded(): void {
    this.editor?.dispatchEvent(EventType.CONTENT_LOADED);
  }

  override queryCommandValue(_name: string, query: ContentQuery = {}): ContentResult {
    const { type, saveSelection, cryptInfo, resetChangesState = true } = query ?? {};
    const editor = this.editor!;
    // A shared note that came without content is empty only until the service has answered.
    const isAwaited = editor.realtime && !editor.realtime.doc && editor.config.initialContent === undefined;
    if (!editor.life.stands || isAwaited) return { success: false };
    editor.life.edits.write();
    editor.realtime?.settle();
    const { context, field } = editor;
    if (Array.isArray(cryptInfo)) updateCryptNodes(field, cryptInfo);
    const changed = getDirtyCrypto(field, context);
    if (changed.length) return { success: false, cryptInfo: changed };
    const target = type === 'plain' ? format.CLIPBOARD : formatOf(type);
    // Of such a section only the host has the cipher text.
    if (target === format.VQML && field.querySelector('.vq-crypt:not([data-ciphertext])'))
      return { success: false };
    const value = type === 'plain' ? this.readPlain() : this.read(target, saveSelection);
    if (resetChangesState) {
      editor.dirty = false;
      editor.resetModified();
    }
    return { success: true, value, syncMetadata: editor.realtime?.syncMetadata ?? null };
  }

  private read(target: ContentFormat, saveSelection = false): string {
    const mark = saveSelection ? this.selectionMarks() : undefined;
    const text = this.editor!.plugins.getCleanContents(target, mark);
    return target === format.CLIENT_HTML ? `<div id="vq-note">${text}</div>` : text;
  }

  private readPlain(): string {
    const whole = document.createRange();
    whole.selectNodeContents(this.editor!.field);
    return copy(this.editor!, { plain: true, suppressMultirange: true, lockedOnly: true }, whole).plain;
  }

  /** Marks the selection in a copy of the note: marks in the page would disturb who writes there. */
  private selectionMarks(): ((copy: HTMLElement) => void) | undefined {
    const range = this.editor!.getRange();
    if (!range || !this.editor!.field.contains(range.commonAncestorContainer)) return;
    const ends = [false, true].map(isEnd => {
      const end = range.cloneRange();
      end.collapse(!isEnd);
      const marker = document.createElement('span');
      const top = caretBox(end)?.top ?? 0;
      marker.setAttribute('style', `${isEnd ? selectionEnd : selectionStart}: ${top};`);
      return { marker, path: pathOf(end.startContainer), offset: end.startOffset };
    });
    return copy => {
      const [start, end] = ends.map(({ path, offset }) => ({ container: nodeAt(copy, path), offset }));
      insertAt(end, ends[1].marker);
      if (range.collapsed) ends[1].marker.before(ends[0].marker);
      else insertAt(start, ends[0].marker);
      // Of a section only the cipher text is written, and of the newer editor's code only its text.
      for (const { marker } of ends.reverse())
        marker.closest('.vq-crypt, .vq-code[data-stored-style]')?.after(marker);
    };
  }
}
