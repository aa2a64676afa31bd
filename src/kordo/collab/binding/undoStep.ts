import { closeHistory } from 'prosemirror-history';
import type { Transaction } from 'prosemirror-state';

/** The name of the meta by which commands keep their change apart; only the history package knows it. */
const stepMeta = (() => {
  let name: unknown;
  const recorder = {
    setMeta(key: unknown) {
      name = key;
    },
  };
  closeHistory(recorder as unknown as Transaction);
  return name as string;
})();

/** Whether a change is undone alone, apart from the typing before and after it. */
export const isUndoStep = (tr: Transaction): boolean => tr.docChanged && tr.getMeta(stepMeta) === true;

/** Whether a change was added by a plugin to one of the user's. */
export const isAppended = (tr: Transaction): boolean => tr.getMeta('appendedTransaction') !== undefined;
