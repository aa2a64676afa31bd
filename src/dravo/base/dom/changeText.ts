/** Whoever is at one end of the old letters is at that end of the new ones. */
export function replaceLetters(text: CharacterData, from: number, count: number, letters: string): void {
  if (letters) text.insertData(from, letters);
  if (count) text.deleteData(from + letters.length, count);
}

/** Leaves alone the letters that the old text and the new one share at their ends, and so who is among them. */
export function rewriteText(text: CharacterData, data: string): void {
  const old = text.data;
  const most = Math.min(old.length, data.length);
  let [start, end] = [0, 0];
  while (start < most && old[start] === data[start]) start++;
  while (end < most - start && old[old.length - 1 - end] === data[data.length - 1 - end]) end++;
  replaceLetters(text, start, old.length - start - end, data.slice(start, data.length - end));
}
