import type { ResolvedPos } from 'prosemirror-model';

/** Where the code block starts that holds the position: its own code editor takes keys, undo and select-all. */
export function codeBlockAround($pos: ResolvedPos): number | undefined {
  return $pos.parent.type.name === 'codeblock' ? $pos.before() : undefined;
}
