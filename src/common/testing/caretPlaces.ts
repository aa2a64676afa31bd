const words = ['one', 'two', 'six'];

/**
 * Three lines of text with "|" for the caret, or for both ends of a selection: in any line but the first, and from one
 * line into the next.
 */
export const caretPlaces = [1, 2].flatMap(i => {
  const half = (word: string) => `${word[0]}|${word.slice(1)}`;
  const word = words[i];
  return [
    ...[`|${word}`, half(word), `${word}|`, `|${word}|`, `${half(word)}|`].map(line => words.with(i, line)),
    words.with(i - 1, half(words[i - 1])).with(i, half(word)),
  ];
});
