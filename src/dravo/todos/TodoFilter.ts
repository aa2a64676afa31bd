/*
 * Translates check boxes where content enters and leaves the editor, choosing their form by the
 * format in the editor's context. On the way in, prepareContentsDom gives them the shape that the
 * editor works with; on the way out, cleanContentsDom turns those of a copy back. VQML and the
 * clipboard each have a branch of their own, and any other format goes to the variant of the
 * client.
 */
import type { Editor } from '../base/editor/Editor';
import { format } from '../base/editor/format';
import { BasePlugin } from '../base/plugins/BasePlugin';
import {
  allClipboardTodos,
  allTodos,
  convertTodoInClipboard,
  convertTodoToClipboardElement,
  decorate,
  undecorate,
} from './todo';
import { setClient, todoVariant } from './todoVariants';

/** Check boxes between the form of the editor and those of the note, the clipboard and the clients. */
export class TodoFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.TodoFilter');
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    setClient(editor.config.client);
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { format: source } = this.editor!.context;
    const { findTodosInClientHtml, convertClientElementToTodo } = todoVariant();
    if (source === format.VQML) for (const stored of content.querySelectorAll('vq-todo')) decorate(stored);
    else if (source === format.CLIPBOARD)
      for (const written of allClipboardTodos(content)) written.replaceWith(convertTodoInClipboard(written));
    else for (const element of findTodosInClientHtml(content)) convertClientElementToTodo(element);
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { format: target } = this.editor!.context;
    for (const checkbox of allTodos(copy).reverse())
      if (target === format.VQML) undecorate(checkbox);
      else if (target === format.CLIPBOARD) checkbox.replaceWith(convertTodoToClipboardElement(checkbox));
      else todoVariant().convertTodoToClientElement(checkbox);
  }
}
