import { type Stretch, textEdits } from '../../base/text/textEdits';
import { wordsIn } from '../../base/text/words';

/** So few letters between what was written are part of that. */
const mostBetween = 12;

/**
 * What others have written in a text since an answer was asked for, in whole words: the same ones in other letters are nothing
 * new, nor is a word that was corrected, if the answer has it so, too.
 */
export function addedText(old: string, text: string, answer: string): string {
  const words = wordsIn(text);
  const found: (Stretch & { isNew: boolean })[] = [];
  for (const edit of textEdits(old.toLowerCase(), text.toLowerCase())) {
    const own = words.filter(({ at, size }) => at < edit.newTo && at + size > edit.newFrom);
    if (!own.length) continue;
    const from = own[0].at;
    const to = own.at(-1)!.at + own.at(-1)!.size;
    const isNew = edit.from === edit.to && to - from === edit.newTo - edit.newFrom;
    const last = found.at(-1);
    if (last && from - last.to < mostBetween) Object.assign(last, { to, isNew: isNew || last.isNew });
    else found.push({ from, to, isNew });
  }
  return found
    .map(({ from, to, isNew }) => ({ isNew, words: text.slice(from, to).trim() }))
    .filter(({ isNew, words }) => words && (isNew || !answer.toLowerCase().includes(words.toLowerCase())))
    .map(({ words }) => words)
    .join(' ');
}
