import type { EditorView } from 'prosemirror-view';

export interface FullsizeHandler {
  /** Whether it succeeded. */
  open?(view: EditorView, senderData: unknown): boolean;
  close?(view: EditorView, senderData: unknown): boolean;
}

/** Who can fill the whole window, by the name under which it asks the host for it. */
export const fullsizeHandlers: { [sender: string]: FullsizeHandler | undefined } = {};

/** The view's `fullsize` property: who fills, or has asked to fill, the whole window. */
export interface FullsizeState {
  sender?: string;
  senderData?: unknown;
  enabled?: boolean;
  /** The host has been asked and answers with the command `fullsize`. */
  pending?: boolean;
  scrollY?: number;
}

export const fullsizeState = (view: EditorView): FullsizeState => view.props.fullsize ?? {};

export const updateFullsize = (view: EditorView, change: FullsizeState): void =>
  view.setProps({ fullsize: { ...fullsizeState(view), ...change } });
