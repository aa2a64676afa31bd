/**
 * Pages set phrases side by side, as an author and a date, with no blank between them: in a note they would be one word.
 * Lines of code that are laid out so hold every blank that they show.
 */
export function partPhrases(root: ParentNode): void {
  for (const row of root.querySelectorAll<HTMLElement>('[style*="flex"], [style*="grid"]')) {
    const isRow = /(?:flex|grid)$/.test(row.style.display);
    if (!isRow || row.closest('pre, code, [style*="white-space: pre"]')) continue;
    for (const phrase of [...row.childNodes].slice(1)) phrase.before(' ');
  }
}
