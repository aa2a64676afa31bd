import { Fragment, Mark } from 'prosemirror-model';

const plain = (line: Fragment) => Fragment.fromArray(line.content.map(node => node.mark(Mark.none)));

/**
 * What was read of a line, with the formats that its unchanged letters had before. Where a word is written, the web view
 * may write its neighbours anew: with colours in another form, and with the page's ground for a highlight.
 */
export function keepFormats(read: Fragment, before: Fragment, caret = 0): Fragment {
  const [now, old] = [plain(read), plain(before)];
  const first = old.findDiffStart(now);
  // The web view's own menu has given the text a format.
  if (first === null) return read;
  const { a, b } = old.findDiffEnd(now)!;
  // What stands before the caret has just been written, though the same letter may follow.
  const shift = Math.max(0, caret - b);
  const start = Math.min(first, a + shift, b + shift);
  return before
    .cut(0, start)
    .append(read.cut(start, b + shift))
    .append(before.cut(a + shift));
}
