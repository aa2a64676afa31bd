/** Takes what is typed after "New note" until the page is there to write in. */
let field: HTMLTextAreaElement | undefined;

export function typeAhead(): void {
  field ??= document.createElement('textarea');
  field.className = 'typedAhead';
  field.ariaLabel = 'New note';
  document.body.append(field);
  field.focus({ preventScroll: true });
}

/** The text so far; from here on the page gets the keys. */
export function endTypingAhead(): string {
  const text = field?.value ?? '';
  field?.remove();
  field = undefined;
  return text;
}
