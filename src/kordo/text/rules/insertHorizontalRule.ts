import { Fragment, Slice } from 'prosemirror-model';
import { type EditorState, NodeSelection, TextSelection, type Transaction } from 'prosemirror-state';
import { changedRanges } from '../../base/document/selectionRanges';

/**
 * Puts a rule in place of a range, and an empty paragraph with the caret after it. Typed as a line of its
 * own (`trigger` is the line break), the rule stands alone and selected.
 */
export function insertHorizontalRule(
  { tr, schema, doc: before }: EditorState,
  from: number,
  to: number,
  trigger?: string,
): Transaction {
  const { hr, p } = schema.nodes;
  const alone = trigger === '\n';
  const content = alone ? [hr.create()] : [hr.create(), p.create()];
  const $from = before.resolve(from);
  // A code block stays one block: the rule comes below it.
  if ($from.parent.isTextblock && $from.parent.type.spec.unsplittable && to <= $from.end())
    tr.insert($from.after(), content);
  else tr.replaceRange(from, to, new Slice(Fragment.from(content), 0, 0));
  // Where the rule ended up depends on what it had to split.
  let rule = -1;
  const { doc } = tr;
  for (const range of changedRanges(tr)) {
    doc.nodesBetween(range.from, range.to, (node, pos) => {
      if (node.type === hr) rule = pos;
    });
  }
  if (rule < 0) return tr;
  tr.setSelection(alone ? NodeSelection.create(doc, rule) : TextSelection.near(doc.resolve(rule + 1), 1));
  return tr.scrollIntoView();
}
