/** Takes what is typed after "New note" until the page is there to write in. */
let field: HTMLTextAreaElement | undefined;
let isComposing = false;

function makeField(): HTMLTextAreaElement {
  const made = document.createElement('textarea');
  made.className = 'typedAhead';
  made.ariaLabel = 'New note';
  for (const type of ['compositionstart', 'compositionend'])
    made.addEventListener(type, () => {
      isComposing = type === 'compositionstart';
    });
  return made;
}

export function typeAhead(): void {
  field ??= makeField();
  document.body.append(field);
  field.focus({ preventScroll: true });
}

/** A second press has taken the focus away. */
export const goOnTypingAhead = (): void => field?.focus({ preventScroll: true });

/** There is no new note after all: the next one begins with the text. */
export const keepTypedAhead = (): void => field?.remove();

/** Hands over the text so far, with the word that is being composed; from there on the page gets the keys. */
export function endTypingAhead(take: (text: string) => void): void {
  if (!field?.isConnected) {
    take('');
    return;
  }
  if (isComposing) {
    field.addEventListener('compositionend', () => endTypingAhead(take), { once: true });
    return;
  }
  const text = field.value;
  field.remove();
  field = undefined;
  take(text);
}
