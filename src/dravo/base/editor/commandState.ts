/** The value that switches a command's button on, where the value is one for several buttons. */
const words: Record<string, string> = {
  justifyleft: 'left',
  justifycenter: 'center',
  justifyright: 'right',
  justifyfull: 'justify',
  insertorderedlist: 'ol',
  insertunorderedlist: 'ul',
};

/** Whether a command's button is on, by the command's value. */
export function commandState(name: string, askValue: () => unknown): boolean {
  // The value of this one is what it has cut.
  if (name === 'cut') return false;
  const value = askValue();
  return Object.hasOwn(words, name) ? value === words[name] : Boolean(value) && value !== 'false';
}
