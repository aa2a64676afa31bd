import { contentSelector, zeroWidthSpace } from '../../base/dom/emptiness';
import { paragraphFor } from '../../base/paragraphs/paragraph';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { liveRange, selectRange } from '../../base/range/rangePoints';

const holdsText = (range: Range) => String(range).replaceAll(zeroWidthSpace, '') !== '';

/**
 * A key that deletes a word, or the rest of a line, takes nothing of another line. And a word takes no picture, file, check
 * box or break along: to the browsers these are blanks between words.
 */
export class DeletionReachListener extends BasePlugin {
  constructor() {
    super('dravo.listeners.DeletionReachListener');
  }

  override handleBeforeInput(event: InputEvent): boolean {
    if (!/^delete(Word|SoftLine|HardLine)/.test(event.inputType)) return false;
    const reached = this.reachedBy(event);
    if (!reached) return false;
    event.preventDefault();
    selectRange(reached);
    const forward = event.inputType.endsWith('Forward');
    // At its line's edge it does no more than the key that deletes a letter.
    return this.editor!.execCommand('delete', reached.collapsed ? undefined : 'selection', { forward }, true);
  }

  /** What the key means, where the browser takes more. */
  private reachedBy(event: InputEvent): Range | null {
    const [told] = event.getTargetRanges();
    const reached = told && liveRange(told);
    const caret = this.editor!.getRange();
    const line = caret?.collapsed ? paragraphFor(caret.startContainer) : null;
    if (!reached || !line) return null;
    const isBeyond = !line.contains(reached.commonAncestorContainer);
    if (!line.contains(reached.startContainer)) reached.setStart(line, 0);
    if (!line.contains(reached.endContainer)) reached.setEnd(line, line.childNodes.length);
    const parting = [...line.querySelectorAll(`br, ${contentSelector}`)].filter(
      each => event.inputType.startsWith('deleteWord') && reached.intersectsNode(each),
    );
    const forward = event.inputType.endsWith('Forward');
    const nearest = parting.at(forward ? 0 : -1);
    if (!nearest) return isBeyond ? (holdsText(reached) ? reached : caret) : null;
    const word = reached.cloneRange();
    if (forward) word.setEndBefore(nearest);
    else word.setStartAfter(nearest);
    if (holdsText(word)) return word;
    if (!isBeyond && !holdsText(reached)) return null;
    reached.selectNode(nearest);
    return reached;
  }
}
