/**
 * Pages set phrases side by side, as an author and a date, with no blank between them: in a note they would be one word.
 * An icon needs none, nor does a comma. Lines of code that are laid out so hold every blank that they show.
 */
export function partPhrases(root: ParentNode): void {
  for (const row of root.querySelectorAll<HTMLElement>('[style*="flex"], [style*="grid"]')) {
    const isRow = /(?:flex|grid)$/.test(row.style.display);
    if (!isRow || row.closest('pre, code, [style*="white-space: pre"]')) continue;
    const phrases = [...row.childNodes].filter(({ textContent }) => /\S/.test(textContent!));
    for (const [i, phrase] of phrases.slice(1).entries())
      if (/\S$/.test(phrases[i].textContent!) && !/^[\s,.;:!?%)\]]/.test(phrase.textContent!))
        phrase.before(' ');
  }
}
