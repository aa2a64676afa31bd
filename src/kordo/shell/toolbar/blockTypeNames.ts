/** The text key of each block type's name. */
export const blockTypeNames: { readonly [type: string]: string } = {
  h1: 'SelectMenu.Heading1',
  h2: 'SelectMenu.Heading2',
  h3: 'SelectMenu.Heading3',
  p: 'SelectMenu.Text',
  ul: 'SelectMenu.BulletedList',
  ol: 'SelectMenu.NumberedList',
  todolist: 'SelectMenu.ToDoList',
  callout: 'Callout',
  quote: 'Quote',
  codeBlock: 'Code Block',
};
