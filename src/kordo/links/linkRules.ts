import type { EditorState } from 'prosemirror-state';
import { trackMarkdownUsage } from '../base/analytics/markdownUsage';
import { HostNotifier } from '../base/host/hostNotifier';
import type { MatchResult, TriggerType, TypebehindRule } from '../base/text/TypebehindRule';
import { byPattern } from '../base/text/typedText';

const address = '((?:(?:https?://|ftp://|www\\.)\\S+|[a-z0-9\\-.]+\\.(?:com|net|edu|org))(?:[:/#?]\\S*|\\b))';

const withScheme = (text: string) => (/^[a-z]+:\/\//i.test(text) ? text : `http://${text}`);

function isLinked({ doc, schema }: EditorState, from: number, to: number): boolean {
  let isWhole = from < to;
  doc.nodesBetween(from, to, node => {
    if (node.isText && !schema.marks.link.isInSet(node.marks)) isWhole = false;
  });
  return isWhole;
}

/** The first Enter behind an address links it; the next one ends the line. A link that stands is let be. */
function linkTrigger(
  state: EditorState,
  [, text, rest]: MatchResult,
  _start: number,
  end: number,
  trigger: string,
): TriggerType | undefined {
  if (isLinked(state, end - rest.length - text.length, end - rest.length)) return { skip: true };
  return trigger === '\n' ? { append: false, stopPropagation: true } : undefined;
}

const markdownLink: TypebehindRule = {
  name: 'markdownLink',
  match: byPattern(new RegExp(`(?:^|\\s)\\[([^\\]\\n\\r]*)]\\(${address}\\)$`, 'i')),
  getTriggerType: (_state, _match, _start, _end, trigger) =>
    trigger === '\n' ? { append: false, stopPropagation: true } : undefined,
  process({ tr, schema }, dispatch, [matched, text, target], start, end) {
    const from = start + matched.indexOf('[');
    const href = withScheme(target);
    const link = schema.marks.link.create({ href });
    const shown = text || target;
    const marks = link.addToSet(tr.doc.resolve(from + 1).marks());
    dispatch(tr.replaceWith(from, end, schema.text(shown, marks)));
    trackMarkdownUsage('link', 'input');
  },
};

const count = (text: string, character: string) => text.split(character).length - 1;

/** The word before the caret without the marks of the sentence after it. A bracket that it opens is its own. */
function withoutPunctuation(text: string): string {
  let word = /\S*$/.exec(text.slice(text.lastIndexOf(' ') + 1))![0];
  const endsSentence = () =>
    /[.,;:!?'"’”。，；：！？、）]$/.test(word) || (word.endsWith(')') && count(word, ')') > count(word, '('));
  while (endsSentence()) word = word.slice(0, -1);
  return word;
}

const linkRule = (name: string, pattern: RegExp, hrefOf: (text: string) => string): TypebehindRule => ({
  name,
  match(_state, text) {
    const found = pattern.exec(withoutPunctuation(text))?.[1];
    if (!found) return null;
    const typed = text.slice(text.lastIndexOf(found));
    return [typed, found, typed.slice(found.length)];
  },
  getTriggerType: linkTrigger,
  process({ tr, schema }, dispatch, [, text], start) {
    dispatch(tr.addMark(start, start + text.length, schema.marks.link.create({ href: hrefOf(text) })));
  },
});

const url = linkRule('url', new RegExp(`(?:^|\\s)${address}$`, 'i'), withScheme);
const email = linkRule('email', /(?:^|\s)(\S+@\S+\.\S+)$/, text => `mailto:${text}`);

/** Two brackets ask the host for a note to link to. */
const quickInsert: TypebehindRule = {
  name: 'quickInsert',
  match: byPattern(/\[\[$/),
  process({ tr }, dispatch, _match, start, end) {
    dispatch(tr.delete(start, end));
    // The host may answer at once: by then the brackets are gone.
    queueMicrotask(() => {
      HostNotifier.send('linkEdit');
      HostNotifier.send('createlink');
    });
  },
};

/** Addresses, and the way to other notes. */
export const linkRules = [markdownLink, url, email, quickInsert];
