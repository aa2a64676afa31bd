import type { Node } from 'prosemirror-model';
import type { EditorState, Plugin, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

/** What the floors below the shell use of the page's one editor. */
export interface EditorInstance {
  readonly view: EditorView;
  /** For callers that have a state and a dispatch of their own; others use `execCommand`. */
  readonly commands: {
    readonly execs: ReadonlyMap<
      string,
      (
        name: string,
        value: unknown,
        state: EditorState,
        dispatch: (tr: Transaction) => void,
        view: EditorView,
      ) => unknown
    >;
  };
  /** The collaboration transport; only a real-time note has one. */
  websocketProvider?: {
    connect(): void;
    disconnect(): void;
    destroy(): void;
    /** Tells the connection's next state. */
    onceStatus?(callback: (status: string) => void): void;
  };
  /** Recomputes the toolbar state soon, and tells the host when it changed. */
  maybeStyleChangedNotification(): void;
  /** Does at once what is still to be done of that. */
  catchUpWithStyles(): void;
  /** Builds the document of a note's markup. */
  generateNoteDoc(markup: string): Node;
  /** Shows a document as a fresh state: no undo history, plugins started anew. */
  resetEditorState(state: { doc: Node; plugins: readonly Plugin[] }): void;
  execCommand(name: string, value?: unknown, options?: unknown): unknown;
  queryCommandValue(name: string, value?: unknown): unknown;
  queryCommandState(name: string, value?: unknown): boolean;
  queryCommandEnabled(name: string, value?: unknown): boolean;
}

let instance: EditorInstance | undefined;

/** The shell hands its editor down here, so that the floors below need not know the shell. */
export function setEditorInstance(editor: EditorInstance | undefined): void {
  instance = editor;
}

/** The page's editor, or nothing before the page is initialised. */
export function getEditorInstance(): EditorInstance | undefined {
  return instance;
}
