/*
 * Toggles the highlight on the selection, with the query deciding the direction. Text counts as
 * highlighted only if every markable piece in the range is, so a partly marked selection is marked
 * throughout first and cleared by the next call.
 */
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { highlight } from '../../base/styles/highlight';
import { markableTexts } from '../../base/styles/markTexts';
import { formatSelection } from './formatSelection';

/** Backgrounds that count as none: text on them shows what lies below. */
const plainBackgrounds = ['rgba(0, 0, 0, 0)', 'rgb(255, 255, 255)', 'rgb(51, 51, 51)'];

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
    if (!editor.getRange()) return false;
    formatSelection(editor, 'highlight', !this.queryCommandValue());
    editor.dispatchStyleChange();
    return true;
  }

  override queryCommandValue(_?: string, options?: { quickAndDirty?: boolean } | null): boolean {
    const { field, caretFormat } = this.editor!;
    const range = this.editor!.getRange();
    if (!range || !field.contains(range.commonAncestorContainer)) return false;
    // The page shows another highlight colour in dark mode, and computed styles report that one.
    const target = isDarkmodeEnabled() ? highlight.DARKMODE_COLOR : highlight.COLOR;
    // What was chosen at the caret wins, even when it is false: highlighting switched off inside
    // marked text reads as off.
    if (range.collapsed)
      return caretFormat.chosen('highlight') ?? document.queryCommandValue('backColor') === target;
    // A selection whose common ancestor is the whole field may hold very many texts, so the quick
    // answer doesn't look at them.
    if (options?.quickAndDirty && range.commonAncestorContainer === field) return false;
    const isMarked = (text: Text) => {
      // Climbs to the nearest background that covers what is below. Transparent and plain ones are
      // passed through, while any other colour hides a highlight further out and ends the search.
      for (let at = text.parentElement; at && at !== field; at = at.parentElement) {
        const { backgroundColor } = getComputedStyle(at);
        if (backgroundColor === target) return true;
        if (!plainBackgrounds.includes(backgroundColor)) return false;
      }
      return false;
    };
    const texts = markableTexts(range);
    // The length is checked because "every" holds for an empty list, which would report a range
    // without text as highlighted.
    return texts.length > 0 && texts.every(isMarked);
  }
}
