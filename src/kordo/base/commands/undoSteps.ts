import { closeHistory, history } from 'prosemirror-history';
import { type EditorState, Plugin, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import type { CommandModule, CommandModules } from './commandModule';

/** The meta that `closeHistory` sets. */
const stepMeta = 'closeHistory$';

/**
 * Keeps a change apart from the typing before and after it. The history joins what lies close in time, so
 * the change is dated long ago; what plugins add to it still belongs to it.
 */
export function asUndoStep(tr: Transaction): Transaction {
  return tr.docChanged ? closeHistory(tr).setTime(1) : tr;
}

/** The typing before and after the change is one step all the same. */
export const withinUndoStep = (tr: Transaction): Transaction => tr.setMeta(stepMeta, false);

/** Whether a change is undone alone, apart from the typing before and after it. */
export const isUndoStep = (tr: Transaction): boolean => tr.docChanged && tr.getMeta(stepMeta) === true;

/** Whether a change was added by a plugin to one of the user's. */
export const isAppended = (tr: Transaction): boolean => tr.getMeta('appendedTransaction') !== undefined;

/**
 * Whoever deletes a word too many right after writing gets that back alone. What an input method takes back belongs
 * to the word that it writes.
 */
export function partLoss(tr: Transaction): void {
  const isWriting = ![stepMeta, 'history$', 'composition', 'appendedTransaction', 'addToHistory'].some(
    name => tr.getMeta(name) !== undefined,
  );
  if (isWriting && tr.before.content.size - tr.doc.content.size > 3) closeHistory(tr);
}

/**
 * The framework's history, but what is added to a change counts as no later than that. Writing that follows at
 * once would be joined to a command otherwise. With no time, as after an undo, each addition would be a step.
 */
export function undoHistory(): Plugin {
  const { spec } = history();
  const { apply, ...state } = spec.state!;
  return new Plugin({
    ...spec,
    state: {
      ...state,
      apply(tr, kept, ...states) {
        if (!isAppended(tr)) return apply.call(this, tr, kept, ...states);
        const next = apply.call(this, tr.setTime(kept.prevTime || tr.time), kept, ...states);
        // To the framework, what is added to an undo moves nothing of what was done before.
        for (const part of tr.docChanged ? ['done', 'undone'] : [])
          if (next[part] === kept[part]) next[part] = kept[part].addMaps(tr.mapping.maps);
        return next;
      },
    },
  });
}

/** The history of a note that isn't shared would take back what others wrote. */
export function withoutHistory(plugins: readonly Plugin[]): Plugin[] {
  const { key } = history().spec;
  return plugins.filter(({ spec }) => spec.key !== key);
}

/** Makes a change part of the undo step before it, as what a plugin adds to a change is. */
export function joinUndoStep(tr: Transaction, state: EditorState): Transaction {
  return tr.setMeta('appendedTransaction', state.tr);
}

/** All that is changed meanwhile is undone together, whoever changes it. */
export function inOneUndoStep(view: EditorView, run: () => void): void {
  const { dispatch } = view;
  let hasChanged = false;
  view.dispatch = tr => {
    if (!hasChanged) asUndoStep(tr);
    else if (tr.docChanged) joinUndoStep(withinUndoStep(tr), view.state);
    else withinUndoStep(tr);
    dispatch(tr);
    hasChanged ||= tr.docChanged;
  };
  try {
    run();
  } finally {
    view.dispatch = dispatch;
  }
}

/** The same commands, each of whose changes is undone alone and whole. */
export function inUndoSteps(modules: CommandModules): CommandModules {
  const wrap = (module: CommandModule): CommandModule => {
    const { execCommand } = module;
    if (!execCommand) return module;
    return {
      ...module,
      execCommand: ({ dispatch, ...call }) =>
        execCommand({ ...call, dispatch: dispatch && (tr => dispatch(asUndoStep(tr))) }),
    };
  };
  return Object.fromEntries(Object.entries(modules).map(([name, module]) => [name, wrap(module)]));
}
