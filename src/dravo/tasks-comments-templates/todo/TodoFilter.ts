/*
 * Swaps check boxes between the editor's own image and the form that the current format asks for.
 * Content coming in is turned into editor boxes, and a copy going out is turned back, with the
 * checked state carried along both ways. Formats other than VQML and the clipboard use the form of
 * the configured client.
 */
import { format } from '../../base/editor/format';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import {
  allClipboardTodos,
  allTodos,
  clientForms,
  convertTodoInClipboard,
  convertTodoToClipboardElement,
  createTodo,
  isChecked,
  undecorate,
} from './todo';

/** Check boxes between the form of the editor and those of the note, the clipboard and the clients. */
export class TodoFilter extends BasePlugin {
  constructor() {
    super('dravo.filters.TodoFilter');
  }

  /**
   * Undefined for a client without an entry; its content then passes through unchanged in both
   * directions.
   */
  private get clientForm() {
    return clientForms[this.editor!.config.client];
  }

  override prepareContentsDom(content: DocumentFragment): void {
    const { format: source } = this.editor!.context;
    if (source === format.VQML)
      for (const stored of content.querySelectorAll('vq-todo'))
        stored.replaceWith(createTodo(isChecked(stored)));
    else if (source === format.CLIPBOARD)
      for (const written of allClipboardTodos(content)) written.replaceWith(convertTodoInClipboard(written));
    else if (this.clientForm)
      for (const element of content.querySelectorAll(this.clientForm.selector))
        element.replaceWith(createTodo(this.clientForm.isChecked(element)));
  }

  override cleanContentsDom(copy: HTMLElement): void {
    const { format: target } = this.editor!.context;
    for (const checkbox of allTodos(copy).reverse())
      if (target === format.VQML) undecorate(checkbox);
      else if (target === format.CLIPBOARD) checkbox.replaceWith(convertTodoToClipboardElement(checkbox));
      else this.clientForm?.convert(checkbox);
  }
}
