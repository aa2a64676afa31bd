const longest = 20;

/** What a label shows of a text: 20 characters, the last one an ellipsis where more follow. */
export function truncateText(text: string | null | undefined, limit = longest): string {
  // A title can be a whole page long: only its beginning is taken apart.
  const characters = Array.from(String(text ?? '').slice(0, limit * 2 + 2));
  return characters.length > limit ? `${characters.slice(0, limit - 1).join('')}…` : characters.join('');
}
