import { isTextNode } from '../../base/dom/nodeKinds';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { containerElement } from '../../base/range/rangePoints';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { highlight } from '../../base/styles/highlight';

const savedColor = '--light-background-color';
/** Backgrounds that count as none: text on them shows what lies below. */
const plainBackgrounds = ['rgba(0, 0, 0, 0)', 'rgb(255, 255, 255)', 'rgb(51, 51, 51)'];

const currentColor = () => (isDarkmodeEnabled() ? highlight.DARKMODE_COLOR : highlight.COLOR);
const paint = (color: string) => document.execCommand('backColor', false, color);

/** The texts of which the range covers something. */
function selectedTexts(range: Range): Text[] {
  const root = range.commonAncestorContainer;
  if (isTextNode(root)) return [root];
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  for (let text = walker.nextNode() as Text | null; text; text = walker.nextNode() as Text | null) {
    const isEdge =
      (text === range.startContainer && range.startOffset === text.length) ||
      (text === range.endContainer && range.endOffset === 0);
    if (text.length && !isEdge && range.intersectsNode(text)) texts.push(text);
  }
  return texts;
}

/** Marks text as with a highlighter, or takes the mark away. */
export class Highlight extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('Highlight', 'highlight');
  }

  override queryCommandEnabled(): boolean {
    return true;
  }

  override execCommand(): boolean {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range) return false;
    const isOn = this.queryCommandValue();
    editor.dispatchBeforeChange();
    if (!isOn) paint(currentColor());
    else if (range.collapsed) paint(highlight.COLLAPSED_PLACEHOLDER);
    else this.clear();
    const { multirange } = editor;
    if (!multirange.isInvoking() || multirange.isLastInvokedRange())
      editor.dispatchStyleChange({ state: { highlight: !isOn } });
    editor.dispatchChange();
    return true;
  }

  /** Painting parts the elements around the selection; what has the paint is then what was selected. */
  private clear(): void {
    paint(highlight.PLACEHOLDER);
    const range = this.editor!.getRange()!;
    const container = containerElement(range);
    const painted = [container, ...container.querySelectorAll<HTMLElement>('[style*="background-color"]')];
    for (const element of painted) {
      if (element.style.backgroundColor !== highlight.PLACEHOLDER) continue;
      element.style.removeProperty('background-color');
      element.style.removeProperty(savedColor);
      if (!element.getAttribute('style')) element.removeAttribute('style');
    }
  }

  override queryCommandValue(_?: string, { quickAndDirty = false } = {}): boolean {
    const { field } = this.editor!;
    const range = this.editor!.getRange();
    if (!range || !field.contains(range.commonAncestorContainer)) return false;
    const target = currentColor();
    if (range.collapsed) return document.queryCommandValue('backColor') === target;
    if (quickAndDirty && range.commonAncestorContainer === field) return false;
    const isMarked = (text: Text) => {
      for (let at = text.parentElement; at && at !== field; at = at.parentElement) {
        const { backgroundColor } = getComputedStyle(at);
        if (backgroundColor === target) return true;
        if (!plainBackgrounds.includes(backgroundColor)) return false;
      }
      return false;
    };
    const texts = selectedTexts(range);
    return texts.length > 0 && texts.every(isMarked);
  }
}
