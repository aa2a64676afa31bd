/*
 * Turns the feature modules into lookup tables by command name, one for running, one for values
 * and one for whether a command can run. Features are merged first, then the fixed list of names
 * is walked, so a module under an unlisted name isn't reachable. Names without a module are
 * missing from the first two tables but still have an enabled entry, which answers false.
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

function execEntry({ execCommand }: CommandModule): ExecEntry | undefined {
  if (!execCommand) return;
  // Tracking happens before the command runs, so a call that is refused or throws has been tracked
  // too.
  const run = (...call: Parameters<ExecEntry>) => {
    trackExecCommand(call[0], call[1]);
    return execCommand(...call);
  };
  // The wrapper is a new function and would lose the flag set on execCommand, so it is copied
  // over.
  return Object.assign(run, { usesOptions: execCommand.usesOptions === true });
}

function enabledEntry(module: CommandModule | undefined): QueryEntry {
  if (module?.queryCommandEnabled) {
    return (name, value, state, dispatch, view) =>
      module.queryCommandEnabled?.(name, value, state, dispatch, view);
  }
  const exec = module?.execCommand;
  // With no query of its own, a command is probed by running it without a dispatch. Such a command
  // must change nothing when dispatch is undefined. The probe calls execCommand directly and so
  // isn't tracked.
  return exec
    ? (name, value, state, _dispatch, view) => exec(name, value, state, undefined, view)
    : () => false;
}

/** Binds every command name to its module. Where two features bring the same name, the later one's counts. */
export function buildCommandTable(features: readonly CommandModules[]): CommandTable {
  // A later module replaces an earlier one of the same name whole; their methods are not combined.
  const modules: CommandModules = Object.assign({}, ...features);
  const execs = new Map<string, ExecEntry>();
  const queryValue = new Map<string, QueryEntry>();
  const queryEnabled = new Map<string, QueryEntry>();
  for (const name of commandNames as readonly CommandName[]) {
    const module = modules[name];
    const exec = module && execEntry(module);
    if (exec) execs.set(name, exec);
    if (module?.queryCommandValue) {
      queryValue.set(name, (...call) => module.queryCommandValue?.(...call));
    }
    queryEnabled.set(name, enabledEntry(module));
  }
  return { names: new Set(commandNames), execs, queryValue, queryEnabled };
}
