import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { isEmpty, zeroWidthSpace } from '../../base/dom/emptiness';
import { getTagName } from '../../base/dom/nodeKinds';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { normalize } from '../../base/range/normalize';
import { containerElement } from '../../base/range/rangePoints';
import { getSize, prepareSize } from '../../base/styles/fontSizes';
import { legacySizes } from '../../base/styles/nodeStyle';
import { formatNatively } from './formatNatively';

type Size = string | number;

const normalizeFontSize = (element: HTMLElement, size: string) => {
  element.removeAttribute('size');
  element.style.fontSize = size;
};

/** By how much CSS makes text smaller that is raised or lowered. */
const smallerStep = 1.2;
const raised = 'sub, sup, [style*="vertical-align: su"]';

/** The size of the selected text, or of what is written next. */
export class FontSize extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('FontSize', 'fontsize');
  }

  override execCommand(_: string, size: Size): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range) return false;
    if (range.collapsed) {
      // In view mode nothing is typed next.
      if (editor.inEditMode()) this.sizeCaret(range, prepareSize(size));
      return editor.inEditMode();
    }
    editor.dispatchBeforeChange();
    this.applyLegacySize();
    for (const font of this.legacyFonts()) normalizeFontSize(font, prepareSize(size));
    editor.dispatchChange();
    editor.dispatchStyleChange();
    return true;
  }

  private legacyFonts(): NodeListOf<HTMLElement> {
    return this.editor!.field.querySelectorAll('font[size]');
  }

  /** The browser knows seven sizes only: its mark on the text is then given the real one. */
  private applyLegacySize(): void {
    for (const font of this.legacyFonts())
      normalizeFontSize(font, legacySizes[Number(font.getAttribute('size'))] ?? '');
    formatNatively(this.editor!, 'fontSize', '1');
  }

  private sizeCaret(caret: Range, size: string): void {
    const editor = this.editor!;
    let target = containerElement(caret);
    const text = caret.startContainer.textContent ?? '';
    if (getTagName(target) !== 'font' || text.replaceAll(zeroWidthSpace, '')) {
      const wasEmpty = isEmpty(caret.startContainer);
      this.applyLegacySize();
      runBrowserCommand('insertText', zeroWidthSpace);
      const now = editor.getRange()!;
      target = containerElement(now);
      if (wasEmpty && !target.closest('div, li, td')?.querySelector('br'))
        target.after(document.createElement('br'));
    }
    normalizeFontSize(target, size);
    editor.context.style.pendingNode = target;
    editor.dispatchStyleChange();
  }

  override queryCommandValue(): string {
    const range = normalize(this.editor!.getRange());
    if (!range) return '';
    const { startContainer } = range;
    const element = startContainer instanceof Element ? startContainer : startContainer.parentElement!;
    let scale = 1;
    for (let at = element.closest(raised); at; at = at.parentElement?.closest(raised) ?? null)
      scale *= smallerStep;
    return String(getSize(element, scale));
  }
}
