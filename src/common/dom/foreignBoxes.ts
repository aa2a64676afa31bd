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

const foreignBoxes =
  'li input[type=checkbox], li[aria-checked], li:not([aria-checked]) [role=checkbox]:not(input)';

/** The boxes of other programs' check lists, in the form of this one's: before the words of their items. */
export function readForeignBoxes(root: ParentNode): void {
  for (const check of root.querySelectorAll(foreignBoxes)) {
    if (check.querySelector('input[type=checkbox]')) continue;
    const item = check.closest('li')!;
    const mark = makeBox(
      item,
      check.hasAttribute('checked') || check.getAttribute('aria-checked') === 'true',
    );
    // Some programs draw it as a picture, too.
    item.querySelector(':scope > img[aria-roledescription=checkbox]')?.remove();
    const text = firstText(item);
    if (check === item) item.prepend(mark);
    else check.before(mark);
    // Its label may stand in it.
    if (!check.textContent) check.remove();
    const isBefore = text && mark.compareDocumentPosition(text) & Node.DOCUMENT_POSITION_FOLLOWING;
    if (!isBefore || text.parentElement!.closest('li') !== item) continue;
    text.data = text.data.trimStart();
    text.before(mark);
  }
}
