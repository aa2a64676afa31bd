import type { EditorView } from 'prosemirror-view';
import type { AIWriter } from './AIWriter';
import { writers } from './writers.carried';

declare module 'prosemirror-view' {
  interface EditorView {
    /** The view's writing assistant, while it is switched on. */
    readonly AIHelper?: AIWriter;
  }
}

const called = new WeakMap<EditorView, AIWriter>();

/** The assistant, if it has been called since it was switched on. */
export const calledAIHelper = (view: EditorView | undefined): AIWriter | undefined =>
  view && called.get(view);

/** Its code runs when somebody first calls it. */
export function switchOnAIHelper(view: EditorView): void {
  const get = () => {
    const writer = called.get(view) ?? new (writers().AIWriter)(view);
    called.set(view, writer);
    return writer;
  };
  Object.defineProperty(view, 'AIHelper', { configurable: true, get });
}

export function switchOffAIHelper(view: EditorView): void {
  called.get(view)?.stop(true, false);
  called.delete(view);
  Reflect.deleteProperty(view, 'AIHelper');
}
