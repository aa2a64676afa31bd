import { closest, inlineAncestors } from '../../base/dom/walkNodes';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { nodesIn } from '../../base/range/nodesIn';
import { normalize } from '../../base/range/normalize';
import { containerElement } from '../../base/range/rangePoints';
import { getColor } from '../../base/styles/fontSizes';
import { formatNatively } from './formatNatively';

/** The colour of text. */
export class ForeColor extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('ForeColor', 'forecolor');
  }

  override execCommand(_: string, color: string): boolean {
    const editor = this.editor!;
    const range = editor.getRange()?.cloneRange();
    if (!range) return false;
    const container = containerElement(range);
    if (!range.collapsed) editor.dispatchBeforeChange();
    formatNatively(editor, 'foreColor', color);
    if (!range.collapsed) {
      const now = editor.getRange();
      const touched = new Set(now ? [...nodesIn(now), ...inlineAncestors(now.commonAncestorContainer)] : []);
      // A link has a colour of its own, which would win.
      for (const link of container.querySelectorAll<HTMLElement>('font a'))
        if (touched.has(link)) link.style.color = color;
      // Saving would bring back the colour from before dark mode.
      for (const element of container.querySelectorAll<HTMLElement>('[style*="--light-color"]'))
        if (touched.has(element)) element.style.removeProperty('--light-color');
      editor.dispatchChange();
    }
    editor.dispatchStyleChange();
    return true;
  }

  override queryCommandValue(): string {
    const range = normalize(this.editor!.getRange());
    if (!range) return '';
    const { startContainer } = range;
    const element = startContainer instanceof Element ? startContainer : startContainer.parentElement!;
    const link = closest(element, 'a');
    const color = getColor(element);
    const isLinkColor = link?.parentElement && !link.style.color && getColor(link) === color;
    return (isLinkColor ? getColor(link.parentElement!) : color) || 'rgb(0, 0, 0)';
  }
}
