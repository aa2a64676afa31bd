import type { EditorView } from 'prosemirror-view';

export interface FullsizeHandler {
  /** Whether it succeeded. */
  open?(view: EditorView, senderData: any): boolean;
  close?(view: EditorView, senderData: any): boolean;
}

/** Who can fill the whole window, by the name under which it asks the host for it. */
export const fullsizeHandlers: { [sender: string]: FullsizeHandler | undefined } = {};
