import type { Untie } from '../../../common/note/NoteLife';
import type { Editor } from '../../base/editor/Editor';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { ReadingPlace } from '../../base/range/ReadingPlace';
import { caretBox, scrollSelectionIntoView } from '../../base/range/scrollSelectionIntoView';

/** Keeps the caret where the keyboard doesn't cover it, and the line that is read where it is. */
export class SmartScrollListener extends BasePlugin {
  override readonly activeOnUneditableFields = true;
  private timer?: ReturnType<typeof setTimeout>;
  private place?: ReadingPlace;
  /** Where the page was as the place was noted. */
  private scrolled = 0;
  private cancelNote?: Untie;
  private width = window.innerWidth;

  constructor() {
    super('dravo.listeners.SmartScrollListener');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    this.place = new ReadingPlace(editor.field);
    editor.on('change', () => this.notePlaceSoon());
    editor.listen(editor.field, 'load', () => this.keepPlace(), true);
  }

  /** Safari keeps no text in place when a picture above it has come, nor does any web view in a table. */
  private keepPlace(): void {
    // Whoever has just led the page elsewhere is heard of in a moment.
    if (window.scrollY !== this.scrolled) return;
    this.place?.restore();
    this.scrolled = window.scrollY;
  }

  private notePlace(): void {
    this.place?.note();
    this.scrolled = window.scrollY;
  }

  private notePlaceSoon(): void {
    this.cancelNote?.();
    this.cancelNote = this.editor?.life.requestFrame(() => this.notePlace());
  }

  override handleScroll(): void {
    this.notePlaceSoon();
  }

  private scrollSoon(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.editor && scrollSelectionIntoView(this.editor));
  }

  override handleSelectionChange(): void {
    this.log.fine('handleSelectionChange');
    if (this.editor!.config.smartScrollEnabled) this.scrollSoon();
  }

  override handleNativeSelectionChange(): void {
    this.log.fine('handleNativeSelectionChange');
    if (this.editor!.config.smartScrollEnabled && this.editor!.getRange()?.collapsed) this.scrollSoon();
  }

  override handleWindowResize(): void {
    this.log.fine('handleWindowResize');
    const isNewWidth = window.innerWidth !== this.width;
    this.width = window.innerWidth;
    if (isNewWidth) this.place?.restore();
    const range = this.editor!.getRange();
    const top = (range && caretBox(range)?.top) ?? 0;
    const isNear = top > -window.innerHeight && top < 2 * window.innerHeight;
    // A keyboard that comes up leaves the width alone, and may cover the caret. Else one reads where that isn't.
    if (!isNewWidth || isNear) scrollSelectionIntoView(this.editor!);
  }
}
