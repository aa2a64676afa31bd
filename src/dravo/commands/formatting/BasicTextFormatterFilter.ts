/*
 * Translates highlights between the form in which content is kept and the one shown in the editor.
 * Preparing gives marked elements the editor's highlight colour and clears their metadata;
 * cleaning sets the metadata again from the colour. Content in the clipboard format passes through
 * untouched both ways.
 */
import { writeLinesInFull } from '../../base/dom/layoutStyle';
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { highlight } from '../../base/styles/highlight';
import { getMetadata, setMetadata } from '../../base/styles/metadata';

/** Keeps highlights recognisable, whatever colour they had, and lines under and through text. */
export class BasicTextFormatterFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.BasicTextFormatterFilter');
  }

  private get isNote(): boolean {
    return this.editor!.context.format !== format.CLIPBOARD;
  }

  override prepareContentsDom(content: DocumentFragment): void {
    if (!this.isNote) return;
    // Finds elements by either sign, since a marked one may have no background left.
    const selector = `[style*="background-color"], [data${highlight.STYLE}]`;
    for (const element of content.querySelectorAll<HTMLElement>(selector)) {
      const isMarked = Boolean(getMetadata(element, highlight.STYLE));
      // Other backgrounds, such as a colour somebody gave a cell, stay as they are.
      if (!isMarked && !highlight.regex.test(element.style.backgroundColor)) continue;
      element.style.backgroundColor = highlight.COLOR;
      setMetadata(element, highlight.STYLE, null);
    }
  }

  override cleanContentsDom(copy: HTMLElement): void {
    if (!this.isNote) return;
    for (const { style } of copy.querySelectorAll<HTMLElement>('[style*="text-decoration-line"]'))
      writeLinesInFull(style);
    for (const element of copy.querySelectorAll<HTMLElement>('[style*="background-color"]')) {
      const { backgroundColor } = element.style;
      if (highlight.regex.test(backgroundColor)) setMetadata(element, highlight.STYLE, true);
      // The companion property goes together with the background it belongs to.
      if (highlight.collapsedRegex.test(backgroundColor))
        for (const name of ['background-color', '--inversion-type-background-color'])
          element.style.removeProperty(name);
      // Removing the last property leaves an empty attribute behind, which would only bloat the
      // markup.
      if (!element.getAttribute('style')) element.removeAttribute('style');
    }
  }
}
