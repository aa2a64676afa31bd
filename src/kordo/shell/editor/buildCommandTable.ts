/*
 * Turns the command modules of all features into maps from a name to a function, for running a
 * command, asking its value and asking whether it is enabled. The modules are merged first, then
 * each known name is looked up among them. Callers pass positional arguments, which the entries
 * pack into the one object that a module takes. Running is tracked; the two kinds of query are
 * not.
 */
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { trackExecCommand } from '../../base/analytics/analyticsTracker';
import type { CommandModule, CommandModules, Dispatch } from '../../base/commands/commandModule';
import { type CommandName, commandNames } from '../../base/commands/commandNames';
import type { EditorInstance } from '../../base/editor/editorInstance';

export interface ExecEntry {
  (
    name: string,
    value: unknown,
    state: EditorState,
    dispatch: Dispatch,
    view: EditorView,
    editor?: EditorInstance,
  ): unknown;
  /** The entry takes `{ value, options }` in place of the value. */
  readonly usesOptions: boolean;
}

export type QueryEntry = (
  name: string,
  value: unknown,
  state: EditorState,
  dispatch: Dispatch,
  view: EditorView,
) => unknown;

export interface CommandTable {
  /** Every name, those without a module too. */
  readonly names: ReadonlySet<string>;
  readonly execs: ReadonlyMap<string, ExecEntry>;
  readonly queryValue: ReadonlyMap<string, QueryEntry>;
  readonly queryEnabled: ReadonlyMap<string, QueryEntry>;
}

function execEntry({ execCommand, usesOptions = false }: CommandModule): ExecEntry | undefined {
  if (!execCommand) return;
  const run = (...[name, value, state, dispatch, view, editor]: Parameters<ExecEntry>) => {
    // Tracked before the command runs, so an execution that throws or answers false is counted as
    // well.
    trackExecCommand(name, value);
    return execCommand({ name, value, state, dispatch, view, editor });
  };
  // The flag sits on the function itself, so a caller can look at it before deciding what to pass
  // as the value.
  return Object.assign(run, { usesOptions });
}

/**
 * Without a query of its own, a command is called without `dispatch`, and its answer counts. Such
 * a command must then change nothing and only tell whether it could run. No module, or an answer
 * of null or undefined, gives false.
 */
function enabledEntry({ queryCommandEnabled, execCommand }: CommandModule = {}): QueryEntry {
  return (name, value, state, dispatch, view) =>
    queryCommandEnabled
      ? queryCommandEnabled({ name, value, state, dispatch, view })
      : (execCommand?.({ name, value, state, view }) ?? false);
}

/** Binds every command name to its module. Where two features bring the same name, the later one's counts. */
export function buildCommandTable(features: readonly CommandModules[]): CommandTable {
  // A later module replaces the earlier one whole: if it brings only a value query, the earlier
  // one's `execCommand` is gone too.
  const modules: CommandModules = Object.assign({}, ...features);
  const execs = new Map<string, ExecEntry>();
  const queryValue = new Map<string, QueryEntry>();
  const queryEnabled = new Map<string, QueryEntry>();
  for (const name of commandNames as readonly CommandName[]) {
    const module = modules[name];
    const exec = module && execEntry(module);
    if (exec) execs.set(name, exec);
    if (module?.queryCommandValue) {
      queryValue.set(name, (name, value, state, dispatch, view) =>
        module.queryCommandValue?.({ name, value, state, dispatch, view }),
      );
    }
    // Set for names without a module as well, so a lookup of any known name finds an answer.
    queryEnabled.set(name, enabledEntry(module));
  }
  return { names: new Set(commandNames), execs, queryValue, queryEnabled };
}
