/** A check box as the clipboard has it, for programs that know none: as text. */
export function makeBox({ ownerDocument }: Element, isChecked: boolean): HTMLElement {
  const mark = ownerDocument.createElement('span');
  mark.setAttribute('data-vq-todo', 'true');
  mark.setAttribute('style', '--vq-todo: true;');
  mark.textContent = isChecked ? '[x]' : '[]';
  return mark;
}

function firstText(item: Element): Text | null {
  const texts = item.ownerDocument.createTreeWalker(item, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) if ((texts.currentNode as Text).data.trim()) return texts.currentNode as Text;
  return null;
}

/** The boxes of other programs' check lists, in the form of this one's: before the words of their items. */
export function readForeignBoxes(root: ParentNode): void {
  for (const item of root.querySelectorAll('li')) {
    const checks = [item, ...item.querySelectorAll('input[type=checkbox], [role=checkbox]')].filter(
      check => check.closest('li') === item && check.matches('input, [aria-checked]'),
    );
    if (!checks.length) continue;
    // Some programs draw it as a picture, too.
    item.querySelector(':scope > img[aria-roledescription=checkbox]')?.remove();
    // A box that a web app draws itself often has the browser's own beside it, which may lag behind.
    const drawn = checks.find(check => check.hasAttribute('aria-checked'));
    for (const check of drawn ? [drawn] : checks) {
      const isChecked = check.hasAttribute('checked') || check.getAttribute('aria-checked') === 'true';
      const mark = makeBox(item, isChecked);
      const text = firstText(item);
      if (check === item) item.prepend(mark);
      else check.before(mark);
      const isBefore = text && mark.compareDocumentPosition(text) & Node.DOCUMENT_POSITION_FOLLOWING;
      if (!isBefore || text.parentElement!.closest('li') !== item) continue;
      text.data = text.data.trimStart();
      text.before(mark);
    }
    // Its label may stand in it.
    for (const check of checks) if (!check.textContent) check.remove();
  }
}
