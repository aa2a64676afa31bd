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
export const commandState = (name: string, value: unknown): boolean =>
  Object.hasOwn(words, name) ? value === words[name] : Boolean(value) && value !== 'false';
