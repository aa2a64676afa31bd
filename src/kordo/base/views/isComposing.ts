import type { EditorView } from 'prosemirror-view';
import { nodeViewInstances } from './nodeViewInstances';

/** Whether a word is composed in the note, or in code, which has an editor of its own. */
export function isComposing({ composing, state }: EditorView): boolean {
  const { $head } = state.selection;
  const code = $head.depth
    ? nodeViewInstances.getInstances<{ isComposing?: boolean }>($head.before())?.instance
    : undefined;
  return composing || !!code?.isComposing;
}
