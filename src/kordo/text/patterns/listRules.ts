import type { EditorState, Transaction } from 'prosemirror-state';
import { EventAction, EventCategory } from '../../../common/analytics/vocabulary';
import { trackMarkdownUsage } from '../../base/analytics/markdownUsage';
import { applyIndent, liFor } from '../../base/lists/listItems';
import { innermostList, joinAdjacentLists } from '../../base/lists/lists';
import { atStartOfParagraph } from '../../base/lists/paragraphs';
import { markerKind } from '../../base/schema/markerGroupFinder';
import type { Trigger, TypebehindRule } from '../../base/text/TypebehindRule';
import { byPattern, typedLength } from '../../base/text/typedText';
import { runCommand } from '../keys/runCommand';
import { counted } from './blockRules';

/** Makes an item of the line, at the end of a list of the same kind before it. */
function makeItem(
  { tr, schema }: EditorState,
  kind: 'ol' | 'ul',
  start: number,
  end: number,
  trigger: Trigger,
): Transaction | null {
  tr.delete(start, end + typedLength(trigger));
  const deleted = tr.steps.length;
  if (tr.doc.resolve(start).parent.type.name !== 'p') return null;
  applyIndent(tr, tr.doc.resolve(start), schema.nodes[kind]);
  const inside = tr.mapping.slice(deleted).map(start);
  return liFor(tr.doc.resolve(inside)) ? tr : null;
}

const ol: TypebehindRule = {
  name: 'ol',
  matchSchema: 'ol',
  match: byPattern(/^(\d{1,3})(\.|\))$/),
  process(state, dispatch, [, number], start, end, trigger) {
    const tr = trigger === '\n' ? null : makeItem(state, 'ol', start, end, trigger);
    if (!tr) return;
    const item = liFor(tr.selection.$from);
    const $item = item && tr.doc.resolve(item.pos);
    const isFirst = $item?.index() === 0;
    if (isFirst) tr.setNodeAttribute($item.before(), 'start', Number(number));
    // As by the toolbar, a numbered list below goes on with it. Another first number begins a count of its own.
    if (!isFirst || Number(number) === 1) joinAdjacentLists(tr, tr.selection.$from, 1);
    trackMarkdownUsage('orderedlist', 'input');
    dispatch(counted(tr, EventCategory.NoteFormat, EventAction.OrderedList));
  },
};

const ul: TypebehindRule = {
  name: 'ul',
  matchSchema: 'ul',
  match: byPattern(/^\s*([-+*])$/),
  process(state, dispatch, _match, start, end, trigger) {
    const tr = trigger === '\n' ? null : makeItem(state, 'ul', start, end, trigger);
    if (!tr) return;
    trackMarkdownUsage('unorderedlist', 'input');
    dispatch(counted(tr, EventCategory.NoteFormat, EventAction.UnorderedList));
  },
};

const todo: TypebehindRule = {
  name: 'todo',
  match: byPattern(/\[([\sx])?\]$/i),
  process(state, dispatch, [, mark], start, end, trigger) {
    const $start = state.doc.resolve(start);
    if (trigger === '\n' || !atStartOfParagraph($start, true)) return;
    // Behind a word of another format only the blank is next to it.
    if (state.doc.textBetween($start.start(), start, null, '\ufffc').trim()) return;
    const list = innermostList($start);
    if (list && list.type.name !== 'ul') return;
    const checked = /x/i.test(mark ?? '');
    const typedEnd = end + typedLength(trigger);
    if (markerKind($start.parent)) {
      // Lines of a book passage can't stand in a list.
      dispatch(state.tr.replaceWith(start, typedEnd, state.schema.nodes.todo.create({ checked })));
    } else {
      const clean = (tr: Transaction) => tr.delete(tr.mapping.map(start), tr.mapping.map(typedEnd));
      runCommand('inserttodolist', state, tr => dispatch(clean(tr)), checked);
    }
    trackMarkdownUsage('todolist', 'input');
  },
};

/** Patterns that make an item of their line. */
export const listRules = [ol, ul, todo];
