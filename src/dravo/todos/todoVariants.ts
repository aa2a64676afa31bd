import type { Editor } from '../base/editor/Editor';
import { createTodo, isChecked } from './todo';

interface TodoVariant {
  /** False: the browser makes the next line by itself, and its check box comes once the key is up. */
  tryToInsertTodo(editor: Editor): boolean;
  findTodosInClientHtml(root: ParentNode): Element[];
  convertClientElementToTodo(element: Element): void;
  convertTodoToClientElement(checkbox: Element): void;
}

const windowsImage = 'vq-resource://database/check';

function replaceByImage(checkbox: Element, attributes: Record<string, string>): void {
  const image = checkbox.ownerDocument.createElement('img');
  for (const [name, value] of Object.entries(attributes)) image.setAttribute(name, value);
  checkbox.replaceWith(image);
}

const generic: TodoVariant = {
  tryToInsertTodo(editor) {
    editor.execCommand('insertparagraph');
    editor.execCommand('inserttodo');
    return true;
  },
  findTodosInClientHtml: () => [],
  convertClientElementToTodo() {},
  convertTodoToClientElement() {},
};

const variants: Record<string, TodoVariant> = {
  generic,
  ios: { ...generic, tryToInsertTodo: () => false },
  mac: {
    ...generic,
    findTodosInClientHtml: root => [...root.querySelectorAll('img.vq-todo')],
    convertClientElementToTodo: image =>
      image.replaceWith(createTodo(image.classList.contains('vq-todo-checked'))),
    convertTodoToClientElement: checkbox =>
      replaceByImage(checkbox, { class: isChecked(checkbox) ? 'vq-todo vq-todo-checked' : 'vq-todo' }),
  },
  win: {
    ...generic,
    findTodosInClientHtml: root => [...root.querySelectorAll(`img[src^="${windowsImage}"]`)],
    convertClientElementToTodo(image) {
      const [, state] = /database\/check(\d+):\d+/.exec(image.getAttribute('src') ?? '') ?? [];
      image.replaceWith(createTodo([1, 3].includes(Number(state))));
    },
    convertTodoToClientElement: checkbox =>
      replaceByImage(checkbox, { src: `${windowsImage}${isChecked(checkbox) ? 1 : 0}:0` }),
  },
};

let selected = generic;

/** A client without a way of its own changes nothing. */
export function setClient(client: string): void {
  selected = variants[client] ?? selected;
}

/** How the host's client writes check boxes, and how it starts a new line with one. */
export const todoVariant = (): TodoVariant => selected;
