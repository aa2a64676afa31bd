/**
 * A blank would part what belongs together: "(a", "$5", "a, b", "甲：乙". By language, a quotation mark opens a phrase or
 * closes one: it belongs to the next word only where none stands before it.
 */
const belongTogether = (before: string, after: string) =>
  /(?:[\s\p{Ps}、。，；：！？]|(?:^|\s)\p{Pi})$/u.test(before) ||
  /^(?:[\s\p{Pe},.;:!?%、。，；：！？]|\p{Pf}(?![\p{L}\p{N}])|’s\b)/u.test(after) ||
  (/^\D*\p{Sc}$/u.test(before) && /^\d/.test(after));

/**
 * Pages set phrases side by side, as an author and a date, with no blank between them: in a note they would be one word.
 * An icon needs none. Lines of code that are laid out so hold every blank that they show.
 */
export function partPhrases(root: ParentNode): void {
  for (const row of root.querySelectorAll<HTMLElement>('[style*="flex"], [style*="grid"]')) {
    const isRow = /(?:flex|grid)$/.test(row.style.display);
    if (!isRow || row.closest('pre, code, [style*="white-space: pre"]')) continue;
    const phrases = [...row.childNodes].filter(({ textContent }) => /\S/.test(textContent!));
    for (const [i, phrase] of phrases.slice(1).entries())
      if (!belongTogether(phrases[i].textContent!, phrase.textContent!)) phrase.before(' ');
  }
}
