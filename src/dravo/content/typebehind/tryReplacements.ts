import { isPrecededByInlineContent } from '../../base/dom/emptiness';
import { isTextNode, matches } from '../../base/dom/nodeKinds';
import { blockAncestor, closest } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { EditorLogger } from '../../base/log/editorLog';
import { fromInfo, placeCaretAfter, selectFromInfo } from '../../base/range/rangePoints';
import { prelinkPatternFrag, type TypebehindRule } from './TypebehindRule';

const log = new EditorLogger('dravo.util.typebehind');
const gap = '\u00a0\u00a0 \u00a0';
const partialLink = new RegExp(`${prelinkPatternFrag}$`);

/** Whether the caret stands where the address of a typed link goes. */
export function inPartialTypebehind({ endContainer, endOffset }: Range): boolean {
  return isTextNode(endContainer) && partialLink.test(endContainer.data.slice(0, endOffset).slice(-2000));
}

/** A number that was taken for a whole one at its last blank goes on: it is looked at anew. */
function reopenPhoneLink(text: Text, caret: Range): void {
  const link = text.previousSibling;
  if (!matches(link, 'a.vq-phone') || !/^[\s\u00a0().-]?[\d().-]+$/.test(text.data.slice(0, caret.endOffset)))
    return;
  const number = link.textContent ?? '';
  text.insertData(0, number);
  link.remove();
  selectFromInfo({ container: text, offset: caret.endOffset });
}

/** Applies the first rule that what was typed before the caret calls for. True: the key is used up. */
export function tryReplacements(
  event: KeyboardEvent,
  rules: readonly TypebehindRule[],
  editor: Editor,
): boolean {
  const range = editor.getRange();
  const text = range?.endContainer;
  if (!range?.collapsed || !isTextNode(text) || closest(text, 'a')) return false;
  reopenPhoneLink(text, range);
  const typed = text.data.slice(0, range.endOffset);
  // A word of that length was pasted, or a cat sat down.
  const token = typed.slice(-2000);
  if (!token) return false;
  const isAtLineStart = !isPrecededByInlineContent(text, blockAncestor(text));
  for (const rule of rules) {
    if (rule.matchBeginningOfLine && (!isAtLineStart || token !== typed)) continue;
    if (!rule.contextReplaceable(range, event.key)) continue;
    if (!runReplacements(rule, range, token, event, editor)) continue;
    log.info(`Executed ${rule.name} typebehind`);
    editor.dispatchChange();
    return event.defaultPrevented || event.key !== 'Enter';
  }
  return false;
}

/** Replaces what the rule finds in `typed`, the text that ends at the caret. */
function runReplacements(
  rule: TypebehindRule,
  caret: Range,
  typed: string,
  event: KeyboardEvent,
  editor: Editor,
): boolean {
  const match = rule.regex.exec(typed);
  if (!match?.[1] || rule.accepts?.(match.slice(1)) === false) return false;
  const container = caret.endContainer;
  const start = caret.endOffset - typed.length + typed.lastIndexOf(match[1]);
  const matched = fromInfo({ container, offset: start }, { container, offset: start + match[1].length });
  const replace = () => finish(event, rule, rule.insertReplacement(matched, match.slice(1), editor));
  // What was typed is a step of its own: it can come back. The next step begins where this one leaves the caret.
  if (editor.undoRedo) editor.undoRedo.asOneStep(replace);
  else replace();
  return true;
}

function finish(event: KeyboardEvent, rule: TypebehindRule, node: Node | null): void {
  if (node) placeCaretAfter(node);
  if (rule.suppressTriggerKey) event.preventDefault();
  else if (node && event.key === 'Tab') {
    const blanks = document.createElement('span');
    blanks.textContent = gap;
    (node as ChildNode).after(blanks);
    placeCaretAfter(blanks);
    event.preventDefault();
  }
}
