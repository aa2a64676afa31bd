import { browserChecks } from '../../../common/dom/browserChecks';
import { clipboardPatience } from '../../../common/host/clipboardPatience';
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { pageCommands } from '../../base/host/pageCommands';
import { BasePlugin, type CommandEvent } from '../../base/plugins/BasePlugin';
import { RememberedSelection } from '../../base/range/RememberedSelection';
import { equal, selectRange } from '../../base/range/rangePoints';
import { keepCaret, keepWrittenOver } from '../keepCaret';
import { type ClipboardPayload, partInNote } from './copy';
import { TakenContent, withMark } from './TakenContent';

const noteLink = /(<a\b[^>]*?\shref=")\s*(corvanta:\/\/[^"]*?)\s*"/gi;

const withPublicLinks = (html: string) =>
  html.replace(noteLink, (_, before: string, href: string) => {
    const link = pageCommands().convertCorvantaLinkToPublicLink(href);
    return `${before}${link.replaceAll('"', '&quot;')}"`;
  });

/** A drop, and what a command inserts, is for the caret where it is now. */
function isForCaret(value: unknown): boolean {
  const { fromDrag, isInsertion } = Object(value) as { fromDrag?: boolean; isInsertion?: boolean };
  return Boolean(fromDrag || isInsertion);
}

const putsIn = ({ command, value }: CommandEvent): boolean =>
  (/^paste(plain)?$/.test(command) && !isForCaret(value)) ||
  (command === 'resources' &&
    [value].flat().some(entry => (entry as { action?: string })?.action === 'insert'));

/** Fills the browser's clipboard events, and asks the host for what is to be pasted. */
export class ClipboardListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  /** A paste event doesn't say which keys are held. */
  private isPlainKey = false;
  /** On phones a copy takes the selection away. */
  private copied?: RememberedSelection;
  /** What the host's answer to a paste is going to replace. */
  private pasted?: RememberedSelection;
  /** Where the host was asked to paste, and the time: it may answer when one has written on. */
  private asked?: { placeFor(writer: Range): Range | null; time: number };
  /** Who has written on meanwhile goes on there. */
  private writer?: () => Range | null;

  constructor() {
    super('dravo.listeners.ClipboardListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    this.copied = new RememberedSelection(editor);
    this.pasted = new RememberedSelection(editor);
    this.asked = undefined;
    const forget = () => {
      this.asked = undefined;
    };
    editor.listen(document, 'pointerdown', forget, true);
    editor.on(EventType.EDIT_MODE_CHANGED, () => this.giveBackCopied());
    // Selected tasks are drawn beside the field, which hears nothing of them.
    const takeOutside = (command: 'copy' | 'cut') => (event: ClipboardEvent) => {
      if (editor.field.contains(event.target as Node) || editor.getFormField()) return;
      const areTasks = editor.plugins.allPluginsInOrder.some(plugin => plugin.getSelectedOutside?.());
      if (areTasks || (command === 'copy' && partInNote(editor))) this.fill(event, command);
    };
    for (const name of ['copy', 'cut'] as const) editor.listen(document, name, takeOutside(name));
  }

  override handleKeyDown({ shiftKey, ctrlKey, metaKey }: KeyboardEvent): void {
    this.isPlainKey = shiftKey && (ctrlKey || metaKey);
  }

  override handleKeyUp(): void {
    this.isPlainKey = false;
  }

  private get intercepts(): boolean {
    return Boolean(this.editor!.config.clipboard.intercept);
  }

  /** The browser knows nothing of selected cells, of tasks, nor of what has changed in a locked text that is open. */
  private get fills(): boolean {
    const { multirange, plugins, field } = this.editor!;
    const range = this.editor!.getRange();
    const isSelected = (section: Element) => range?.collapsed === false && range.intersectsNode(section);
    return (
      this.intercepts ||
      !multirange.isEmpty() ||
      plugins.allPluginsInOrder.some(plugin => plugin.getSelectedOutside?.()) ||
      [...field.querySelectorAll('.vq-crypt-revealed')].some(isSelected)
    );
  }

  private keepSelected(selection?: RememberedSelection): void {
    const range = this.editor!.getRange();
    // A caret can't be taken away: wherever it is later, somebody has put it there.
    if (range?.collapsed === false) selection?.keep(range);
    else selection?.forget();
  }

  override handleCopy(event: ClipboardEvent): void {
    if (this.intercepts) this.keepSelected(this.copied);
    if (this.fills || partInNote(this.editor!)) this.fill(event, 'copy');
    else this.editor!.queryCommandValue('copy');
  }

  override handleCut(event: ClipboardEvent): void {
    if (this.fills) this.fill(event, 'cut');
    else {
      const editor = this.editor!;
      const payload = editor.queryCommandValue('copy') as ClipboardPayload;
      if (!payload.html) return;
      const taken = new TakenContent(editor, payload);
      taken.beginCut();
      // Once the browser has cut it.
      editor.life.setTimeout(() => taken.awaitPaste());
    }
  }

  private fill(event: ClipboardEvent, command: 'copy' | 'cut'): void {
    const payload = this.editor!.queryCommandValue(command) as ClipboardPayload | undefined;
    // With nothing selected the clipboard keeps what it has.
    if (!event.clipboardData || !(payload?.html || payload?.plain)) return;
    event.clipboardData.setData('text/plain', payload.plain || ' ');
    const html = withPublicLinks(payload.html);
    event.clipboardData.setData('text/html', browserChecks.isWebKit ? withMark(html) : html);
    event.preventDefault();
  }

  /** The browser never pastes by itself: what comes in is cleaned first. */
  override handlePaste(event: ClipboardEvent): boolean {
    event.preventDefault();
    if (this.intercepts) {
      this.keepSelected(this.pasted);
      this.keepAsked();
      pageCommands().notifyAsync('pasteRequested', { plain: this.isPlainKey });
    }
    this.isPlainKey = false;
    return true;
  }

  override handleNativeSelectionChange(): void {
    this.giveBackCopied();
  }

  private giveBackCopied(): void {
    const editor = this.editor!;
    if (editor.inEditMode() && editor.getRange()?.collapsed) this.copied?.giveBack();
  }

  /** The host has answered: the selection is the one from when it was asked. */
  override handleBeforeExecCommand(event: CommandEvent): void {
    if (putsIn(event)) this.goWhereAsked();
    if (event.command === 'paste' && this.editor!.getRange()?.collapsed) this.pasted?.giveBack();
    else this.pasted?.forget();
  }

  private keepAsked(): void {
    const { field, config } = this.editor!;
    const range = this.editor!.getRange();
    this.asked = undefined;
    // In a shared note others may change the text around it.
    if (!range || !field.contains(range.commonAncestorContainer) || config.realtime.enabled) return;
    // Of pictures nobody can tell whether they have been written over.
    if (!range.collapsed && !String(range)) return;
    const placeFor = range.collapsed ? keepCaret(field, range) : keepWrittenOver(field, range);
    this.asked = { placeFor, time: performance.now() };
  }

  private goWhereAsked(): void {
    const { field, context } = this.editor!;
    const { asked } = this;
    this.asked = undefined;
    const now = this.editor!.getRange();
    if (!asked || performance.now() - asked.time > clipboardPatience || context.isComposing) return;
    if (!now?.collapsed || !field.contains(now.startContainer)) return;
    const place = asked.placeFor(now);
    if (!place || equal(place, now)) return;
    const isBefore = now.compareBoundaryPoints(Range.START_TO_START, place) < 0;
    this.writer = keepCaret(field, now, isBefore ? 'before' : 'behind');
    selectRange(place);
  }

  override handleAfterExecCommand(event: CommandEvent): void {
    this.copied?.forget();
    if (!putsIn(event)) return;
    const writer = this.writer?.();
    this.writer = undefined;
    if (writer) selectRange(writer);
  }
}
