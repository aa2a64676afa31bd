import type { EditorState, Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { EditorInstance } from '../editor/editorInstance';
import type { CommandName } from './commandNames';

export type Dispatch = (transaction: Transaction) => void;

/** What a command is called with. `Value` is what a host is meant to send; it may send nothing. */
export interface CommandCall<Value = unknown> {
  /** Without the prefix that a host may put before it. */
  readonly name: string;
  readonly value?: Value;
  readonly state: EditorState;
  /** Missing in a dry run, which changes nothing (document, store, page, storage, host). */
  readonly dispatch?: Dispatch;
  readonly view: EditorView;
  readonly editor?: EditorInstance;
}

export interface QueryCall<Argument = unknown> extends CommandCall<Argument> {
  readonly dispatch: Dispatch;
}

/** One command's code. Without `queryCommandEnabled`, a dry run says whether the command could run. */
export interface CommandModule<Value = unknown, Argument = Value> {
  execCommand?(call: CommandCall<Value>): unknown;
  /** `execCommand` takes `{ value, options }` in place of the value. */
  readonly usesOptions?: boolean;
  queryCommandValue?(call: QueryCall<Argument>): unknown;
  queryCommandEnabled?(call: CommandCall<Value>): unknown;
}

/** What a feature adds to the command table. Names that share a module repeat it. */
export type CommandModules = { readonly [name in CommandName]?: CommandModule };
