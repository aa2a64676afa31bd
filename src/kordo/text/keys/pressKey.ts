import type { EditorView } from 'prosemirror-view';

export interface Key {
  key: string;
  keyCode: number;
  shiftKey?: boolean;
}

export const enter: Key = { key: 'Enter', keyCode: 13 };
export const backspace: Key = { key: 'Backspace', keyCode: 8 };
export const del: Key = { key: 'Delete', keyCode: 46 };

/** Offers a key to all key maps, as if it had been pressed. */
export function pressKey(view: EditorView, key: Key): void {
  const press = new KeyboardEvent('keydown', { ...key, code: key.key, bubbles: true, cancelable: true });
  view.someProp('handleKeyDown', handle => handle(view, press));
}
