/** The reader's own language, in which "i" can have another capital. Chromium goes by none unless a list is given. */
const own: string[] = [];

const uppercase = (word: string): string => word.toLocaleUpperCase(own);
const lowercase = (word: string): string => word.toLocaleLowerCase(own);

function capitalize(word: string): string {
  const [first, ...rest] = word;
  // In Greek, only words all in capitals lose their accents.
  const capital = first === 'i' ? uppercase(first) : first.toUpperCase();
  // The last letter of "Ως" is another one where a letter stands before it. That is no "I": a Turkish one would take
  // the dot that is stored behind it.
  return capital + lowercase(`a${rest.join('')}`).slice(1);
}

/** What the commands of these names make of a word. */
export const letterCases = { uppercase, lowercase, capitalize };
