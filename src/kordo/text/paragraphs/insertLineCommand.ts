/*
 * Inserts a paragraph, empty or with the given text, before or after the block that holds the
 * selection, and puts the caret at its end. Any position but 'before' means after.
 */
import { type EditorState, NodeSelection, TextSelection } from 'prosemirror-state';
import type { CommandModule } from '../../base/commands/commandModule';
import { findAncestorPos } from '../../base/document/findNodes';

/** The block beside which the new line goes. */
function blockRange({ selection, doc }: EditorState): { from: number; to: number } {
  const { $from } = selection;
  if (selection instanceof NodeSelection) {
    const $cell = findAncestorPos($from, node => node.type.name === 'td');
    const $table = findAncestorPos($from, node => node.type.name === 'smarttable');
    // A cell without type information counts as text. In a smarttable, other cell types send the
    // line beside the whole table.
    const cellType = $cell?.nodeAfter?.attrs.typeInfo?.type ?? 'text';
    // A chip stands in a line: the new one goes beside that.
    const $selected = selection.node.isInline ? doc.resolve($from.before()) : $from;
    const $block = $table && cellType !== 'text' ? $table : $selected;
    return { from: $block.pos, to: $block.pos + ($block.nodeAfter?.nodeSize ?? 0) };
  }
  // With a caret in a first paragraph 'ab', this gives 0 to 4.
  return $from.depth
    ? { from: $from.before(1), to: $from.after(1) }
    : { from: $from.pos, to: Math.min($from.pos + ($from.nodeAfter?.nodeSize ?? 0), doc.content.size) };
}

export const insertLineCommand: CommandModule<{ position?: string; content?: unknown }> = {
  execCommand({ value, state, dispatch, view }) {
    if (!dispatch) return true;
    const { schema, tr } = state;
    const text: string = typeof value?.content === 'string' ? value.content : '';
    const { from, to } = blockRange(state);
    const pos = value?.position === 'before' ? from : to;
    // schema.text throws on an empty string, so an empty line gets no content.
    tr.insert(pos, schema.nodes.p.create(null, text ? schema.text(text) : null));
    dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + 1 + text.length)));
    view.focus();
    return true;
  },
};
