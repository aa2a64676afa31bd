import type { ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';

/** As many letters ago the host's copy of the note may have been made. */
const mostForms = 50;

const key = new PluginKey<readonly ResolvedPos[]>('writtenLine');

/** How the line in which one writes stood before, the last form first: as the caret's place in the note of then. */
export const writtenLinePlugin = () =>
  new Plugin<readonly ResolvedPos[]>({
    key,
    state: {
      init: () => [],
      apply(tr, forms, { selection: { $head: before } }, { selection: { $head } }) {
        const $copy: ResolvedPos | undefined = tr.getMeta(key);
        if ($copy) return [$copy];
        if (tr.mapping.map(before.start(), -1) !== $head.start()) return [];
        if (before.parent === $head.parent) return forms;
        return [before, ...forms].slice(0, mostForms);
      },
    },
  });

/** Others have changed the line: so it stands in the host's copy, to which the next ones will go back. */
export const asInCopy = (tr: Transaction, $copy: ResolvedPos): Transaction => tr.setMeta(key, $copy);

export const earlierForms = (state: EditorState) => key.getState(state) ?? [];
