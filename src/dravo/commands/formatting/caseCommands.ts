import { letterCases } from '../../../common/text/letterCases';
import { isTextNode } from '../../base/dom/nodeKinds';
import { closest } from '../../base/dom/walkNodes';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { nodesIn } from '../../base/range/nodesIn';
import { normalize } from '../../base/range/normalize';
import { type RangePoint, selectFromInfo } from '../../base/range/rangePoints';
import { WORD_CHARACTERS } from '../../base/text/wordCharacters';

/** What dates, members and options of the newer editor say is also their value; the rest doesn't show. */
const unwritten = 'span[style*="--vq-"], [style*="display: none"], [style*="display:none"]';

/** An apostrophe within a word parts no word. */
const word = new RegExp(`[${WORD_CHARACTERS}]+(?:['’][\\p{L}\\p{M}]+)*`, 'gu');

/** Converts the words that are selected, those at the ends as a whole. */
class CaseCommand extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;

  constructor(
    className: string,
    private readonly convert: (word: string) => string,
  ) {
    super(className, className.toLowerCase());
  }

  override execCommandInternal(): boolean {
    const { field, multirange } = this.editor!;
    const areCells = multirange.isVisiting();
    const ranges = multirange.takeAll().filter(range => range.intersectsNode(field));
    const converted = ranges.map(range => this.convertSelected(normalize(range)));
    if (!areCells && converted.length) selectFromInfo(...converted[0]);
    return converted.length > 0;
  }

  /** What is selected then. */
  private convertSelected(range: Range): [start: RangePoint, end: RangePoint] {
    const start = { container: range.startContainer, offset: range.startOffset };
    const end = { container: range.endContainer, offset: range.endOffset };
    // The selection can go on beside the note.
    for (const text of nodesIn(range)
      .filter(isTextNode)
      .filter(each => this.editor!.field.contains(each) && !closest(each, unwritten)))
      this.convertWords(text, { ...start }, { ...end }, [start, end]);
    return [start, end];
  }

  /** A word may grow: the ends of the selection go with the characters that they stood at. */
  private convertWords(text: Text, start: RangePoint, end: RangePoint, kept: RangePoint[]): void {
    const before = [start, end];
    const converted = text.data.replace(word, (found, at: number) => {
      const isBefore = text === start.container && at + found.length <= start.offset;
      const isAfter = text === end.container && at >= end.offset;
      if (isBefore || isAfter) return found;
      const result = this.convert(found);
      for (const [side, point] of kept.entries())
        if (point.container === text && at + found.length <= before[side].offset)
          point.offset += result.length - found.length;
      return result;
    });
    if (converted !== text.data) text.data = converted;
  }
}

export class Uppercase extends CaseCommand {
  constructor() {
    super('Uppercase', letterCases.uppercase);
  }
}

export class Lowercase extends CaseCommand {
  constructor() {
    super('Lowercase', letterCases.lowercase);
  }
}

export class Capitalize extends CaseCommand {
  constructor() {
    super('Capitalize', letterCases.capitalize);
  }
}
