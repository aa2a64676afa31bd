import type { AIWriter } from './AIWriter';

declare module 'prosemirror-view' {
  interface EditorView {
    /** The view's writing assistant, while it is switched on. */
    AIHelper?: AIWriter;
  }
}
