/*
 * Sets the colour of the selected text and reports the one in use. Setting goes through the shared
 * selection formatting; the query looks at the first selected element, but a colour chosen at the
 * caret comes first.
 */
import { parseColour } from '../../../common/colour/parseColour';
import { toRgbText } from '../../base/colours/invertColour';
import { closest } from '../../base/dom/walkNodes';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { firstSelectedElement } from '../../base/range/firstSelectedElement';
import { getColor } from '../../base/styles/fontSizes';
import { formatSelection } from './formatSelection';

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
    if (!editor.getRange()) return false;
    formatSelection(editor, 'forecolor', color);
    editor.dispatchStyleChange();
    return true;
  }

  override queryCommandValue(): string {
    const element = firstSelectedElement(this.editor!.getRange());
    if (!element) return '';
    const chosen = this.editor!.caretFormat.chosen('forecolor');
    const parsed = chosen && parseColour(chosen);
    // A chosen value that can't be parsed is passed over, and the element's colour is told.
    if (parsed) return toRgbText(parsed);
    const link = closest(element, 'a');
    const color = getColor(element);
    // A link's colour that isn't set on the link itself is not reported as the text's. In a black
    // paragraph with a blue link, the answer inside the link is black.
    const isLinkColor = link?.parentElement && !link.style.color && getColor(link) === color;
    return (isLinkColor ? getColor(link.parentElement!) : color) || 'rgb(0, 0, 0)';
  }
}
