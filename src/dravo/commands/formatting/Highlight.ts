import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { highlight } from '../../base/styles/highlight';
import { cutOutTexts, markableTexts, markTexts, unmarkTexts } from './markTexts';

/** Backgrounds that count as none: text on them shows what lies below. */
const plainBackgrounds = ['rgba(0, 0, 0, 0)', 'rgb(255, 255, 255)', 'rgb(51, 51, 51)'];

const currentColor = () => (isDarkmodeEnabled() ? highlight.DARKMODE_COLOR : highlight.COLOR);
const paint = (color: string) => runBrowserCommand('backColor', color);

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
    if (range.collapsed) paint(isOn ? highlight.COLLAPSED_PLACEHOLDER : currentColor());
    else this.markSelection(range, !isOn);
    const { multirange } = editor;
    if (!multirange.isInvoking() || multirange.isLastInvokedRange())
      editor.dispatchStyleChange({ state: { highlight: !isOn } });
    editor.dispatchChange();
    return true;
  }

  private markSelection(range: Range, isMarked: boolean): void {
    const texts = cutOutTexts(range);
    const last = texts.at(-1);
    if (!last) return;
    if (isMarked) markTexts(texts, currentColor());
    else unmarkTexts(texts);
    this.editor!.select(texts[0], 0, last, last.length);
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
    const texts = markableTexts(range);
    return texts.length > 0 && texts.every(isMarked);
  }
}
