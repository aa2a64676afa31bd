import { keydownHandler } from 'prosemirror-keymap';
import type { Mark, Node } from 'prosemirror-model';
import type { Command } from 'prosemirror-state';
import { type EditorState, Plugin, PluginKey, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import type { Dispatch } from '../../base/commands/commandModule';
import { stepNote } from '../../base/commands/stepNote';
import { asUndoStep, isAppended } from '../../base/commands/undoSteps';
import { platform } from '../../base/config/platform';
import { markerKind } from '../../base/schema/markerGroupFinder';
import type { KordoNodeType } from '../../base/schema/specTypes';
import type { MatchResult, Trigger, TypebehindRule } from '../../base/text/TypebehindRule';

const trigger =
  (typed: string): Command =>
  (state, dispatch, view) => {
    if (!dispatch || !view) return false;
    return !!view.someProp('triggerTypebehind', handle => handle(state, dispatch, view, typed));
  };

const tab: Command = (state, dispatch, view) => {
  if (!platform.getIsAndroid() || !dispatch || !view) return trigger('    ')(state, dispatch, view);
  dispatch(state.tr.setStoredMarks(null));
  return trigger('    ')(view.state, dispatch, view);
};

const alone = ['', 'Alt-', 'Ctrl-', 'Meta-', 'Shift-'];
const bind = (name: string, command: Command) =>
  Object.fromEntries(alone.map(modifier => [modifier + name, command]));

/** The keys after which patterns are looked for. */
const typebehindKeys = (undoRule: Command): Record<string, Command> => ({
  Backspace: undoRule,
  ...bind('Enter', trigger('\n')),
  ...bind('Space', trigger(' ')),
  ...bind('Tab', trigger('    ')),
  Tab: tab,
});

const log = getLogger('typebehind');

/** A matched rule that waits for what the key types. */
interface PendingRule {
  rule: TypebehindRule;
  match: MatchResult;
  start: number;
  end: number;
  trigger: Trigger;
  /** The blank that triggers it stands there already. */
  force: boolean;
  /** With which the user writes. */
  marks: readonly Mark[];
}

interface TypebehindState {
  /** Backspace takes the last change back. */
  undoable: true | null;
  appendedTriggeredTypebehind: PendingRule | null;
}

const key = new PluginKey<TypebehindState>('typebehind');
const lookBackLength = 500;
/** Stands for whatever is no text. */
const leaf = '\ufffc';

/** Lines of a book passage stay lines. */
const markerRules = ['code', 'todo', 'emoji'];

function rulesFor(rules: readonly TypebehindRule[], line: Node): readonly TypebehindRule[] {
  // In code everything is code, but for the way out.
  const isCode = line.type.name === 'codeblock';
  const isMarker = !!markerKind(line);
  return rules.filter(
    ({ name }) => (name === 'exitCodeblock') === isCode && (!isMarker || markerRules.includes(name)),
  );
}

/** Finds the rule for what stands before the caret. True when it took the place of the key. */
function triggerTypebehind(
  rules: readonly TypebehindRule[],
  state: EditorState,
  dispatch: Dispatch,
  view: EditorView,
  trigger: Trigger,
): boolean {
  const { selection, schema, storedMarks } = state;
  if (!(selection instanceof TextSelection) || view.composing) return false;
  const { $from } = selection;
  const line = $from.parent;
  if (!line.inlineContent) return false;
  const { parentOffset } = $from;
  let text = line.textBetween(Math.max(0, parentOffset - lookBackLength), parentOffset, null, leaf);
  const force = trigger === ' ' && /(^|[^ ]) $/.test(text);
  if (force) text = text.slice(0, -1);
  const end = force ? $from.pos - 1 : $from.pos;

  for (const rule of text ? rulesFor(rules, line) : []) {
    const container = $from.node(-1).type as KordoNodeType;
    if (rule.matchSchema && !container.strictContentMatch.matchType(schema.nodes[rule.matchSchema])) continue;
    const match = rule.match(state, text, trigger);
    if (!match) continue;
    const start = end - match[0].length;
    const type = rule.getTriggerType?.(state, match, start, end, trigger);
    if (type?.skip) continue;
    if (type?.append !== false && !type?.stopPropagation) {
      const marks = storedMarks ?? $from.marks();
      const pending: PendingRule = { rule, match, start, end, trigger, force, marks };
      dispatch(state.tr.setMeta(key, { appendedTriggeredTypebehind: pending }));
      return false;
    }
    const apply = (tr: Transaction) =>
      dispatch(asUndoStep(tr).setMeta(key, type.stopPropagation ? { undoable: true } : {}));
    run(rule, state, apply, match, start, end, trigger);
    return !!type.stopPropagation;
  }
  return false;
}

/** A pattern that can't be applied leaves the text as it was typed. */
function run(rule: TypebehindRule, ...call: Parameters<TypebehindRule['process']>): void {
  try {
    rule.process(...call);
  } catch (error) {
    log.error(`The pattern ${rule.name} failed:`, (error as Error).name);
  }
}

/** Whether the key has typed what the rule waits for: it may have done something else. */
function isTyped({ match, start, end, trigger }: PendingRule, doc: Node): boolean {
  const typedEnd = trigger === '\n' ? end : end + trigger.length;
  if (typedEnd > doc.content.size || doc.textBetween(start, end, null, leaf) !== match[0]) return false;
  const $end = doc.resolve(end);
  if (trigger === '\n') return $end.parentOffset === $end.parent.content.size;
  // The blank of a Japanese keyboard is a wide one.
  return doc.textBetween(end, typedEnd, null, leaf).replace(/[\u00a0\u3000]/g, ' ') === trigger;
}

function applyPending(pending: PendingRule, state: EditorState): Transaction {
  const { rule, match, start, end, trigger, marks } = pending;
  let change: Transaction | undefined;
  const keep = (tr: Transaction) => {
    change = tr;
  };
  if (isTyped(pending, state.doc)) run(rule, state, keep, match, start, end, trigger);
  const done = { appendedTriggeredTypebehind: null };
  if (!change) return state.tr.setMeta(key, { ...done, undoable: null });
  // What the pattern says holds for its text only; writing goes on as before.
  const left = ['link', 'comment'];
  return asUndoStep(change)
    .setStoredMarks(marks.filter(({ type }) => !left.includes(type.name)))
    .setMeta(key, { ...done, undoable: true });
}

/** Takes back what a pattern did, and leaves the text as it was typed. */
const undoRule: Command = (state, _dispatch, view) => {
  if (!view || !key.getState(state)?.undoable) return false;
  stepNote(view, 'undo');
  return true;
};

/** Turns what is typed like markdown into structure and formatting, once the user types on. */
export function typebehindPlugin(rules: readonly TypebehindRule[]): Plugin<TypebehindState> {
  let shown: EditorView | undefined;
  const trigger = (state: EditorState, dispatch: Dispatch, view: EditorView, typed: string): boolean =>
    triggerTypebehind(rules, state, dispatch, view, typed as Trigger);
  return new Plugin<TypebehindState>({
    key,
    view(view) {
      shown = view;
      return {};
    },
    state: {
      init: () => ({ undoable: null, appendedTriggeredTypebehind: null }),
      apply(tr, value, before) {
        const meta: Partial<TypebehindState> | undefined = tr.getMeta(key);
        // What undo doesn't know of, the widths of a new table say, leaves the pattern the last step.
        const isStep = tr.docChanged && tr.getMeta('addToHistory') !== false;
        const stays = isAppended(tr) || (!isStep && (tr.docChanged || tr.selection.eq(before.selection)));
        const undoable = meta?.undoable || (stays ? value.undoable : null);
        return meta || undoable !== value.undoable ? { ...value, ...meta, undoable } : value;
      },
    },
    appendTransaction(transactions, _before, state) {
      const pending = key.getState(state)?.appendedTriggeredTypebehind;
      if (!pending || !(pending.force || transactions.some(tr => tr.docChanged))) return;
      // An input method is at work in this text.
      if (shown?.composing) return state.tr.setMeta(key, { appendedTriggeredTypebehind: null });
      return applyPending(pending, state);
    },
    props: {
      triggerTypebehind: trigger,
      handleKeyDown: keydownHandler(typebehindKeys(undoRule)),
      handleTextInput(view, _from, _to, text) {
        if (!platform.getIsMobile() || !/^\s{1,4}$/.test(text)) return false;
        if (text === '    ') view.dispatch(view.state.tr.setStoredMarks(null));
        const { doc } = view.state;
        const isTaken = trigger(view.state, view.dispatch, view, ' ');
        if (isTaken || view.state.doc === doc) return isTaken;
        // A blank stood there already, and the pattern has changed the line: the new one goes where the caret is now.
        view.dispatch(view.state.tr.insertText(text));
        return true;
      },
    },
  });
}
