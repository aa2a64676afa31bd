import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { EditorInstance } from '../editor/editorInstance';
import type { CommandName } from './commandNames';

export type Dispatch = (transaction: Transaction) => void;

/**
 * One command's code. Without `dispatch`, `execCommand` is a dry run: it changes nothing (document,
 * store, page, storage, host) and says whether the command could run.
 */
export interface CommandModule {
  execCommand?: {
    (
      name: string,
      value: any,
      state: EditorState,
      dispatch: Dispatch | undefined,
      view: EditorView,
      editor?: EditorInstance,
    ): unknown;
    /** The operation takes `{ value, options }` in place of the value. */
    usesOptions?: boolean;
  };
  queryCommandValue?(
    name: string,
    value: any,
    state: EditorState,
    dispatch: Dispatch,
    view: EditorView,
  ): unknown;
  queryCommandEnabled?(
    name: string,
    value: any,
    state: EditorState,
    dispatch: Dispatch | undefined,
    view: EditorView,
  ): unknown;
}

/** What a feature adds to the command table. Names that share a module repeat it. */
export type CommandModules = { readonly [name in CommandName]?: CommandModule };
