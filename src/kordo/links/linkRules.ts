import type { EditorState } from 'prosemirror-state';
import { trackMarkdownUsage } from '../base/analytics/markdownUsage';
import { HostNotifier } from '../base/host/hostNotifier';
import type { MatchResult, TriggerType, TypebehindRule } from '../base/text/TypebehindRule';
import { addressInBrackets, byPattern } from '../base/text/typedText';

const address = '((?:(?:https?://|ftp://|www\\.)\\S+|[a-z0-9\\-.]+\\.(?:com|net|edu|org))(?:[:/#?]\\S*|\\b))';

const withScheme = (text: string) => (/^[a-z]+:\/\//i.test(text) ? text : `http://${text}`);

/** Whether a link stands there: to the end, or to words that are written right behind it, as in Chinese. */
function isLinked({ doc, schema }: EditorState, from: number, to: number): boolean {
  let end = from;
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isText && pos <= end && schema.marks.link.isInSet(node.marks)) end = pos + node.nodeSize;
  });
  return end > from && (end >= to || /[^\0-\x7f]/.test(doc.textBetween(end, end + 1)));
}

/**
 * The first Enter behind an address links it; the next one ends the line. A link that stands is let be. Where the
 * sentence goes on behind the address, Enter ends the line at once.
 */
function linkTrigger(
  state: EditorState,
  [, text, rest]: MatchResult,
  _start: number,
  end: number,
  trigger: string,
): TriggerType | undefined {
  if (isLinked(state, end - rest.length - text.length, end - rest.length)) return { skip: true };
  return trigger === '\n' && !/[\p{L}\p{N}]/u.test(rest)
    ? { append: false, stopPropagation: true }
    : undefined;
}

const markdownLink: TypebehindRule = {
  name: 'markdownLink',
  match: byPattern(
    new RegExp(`(?:^|[\\s\ufffc])\\[([^\\]\\n\\r]*)]\\((?=${addressInBrackets}\\)$)${address}\\)$`, 'i'),
  ),
  getTriggerType: (_state, _match, _start, _end, trigger) =>
    trigger === '\n' ? { append: false, stopPropagation: true } : undefined,
  process({ tr, schema }, dispatch, [matched, text, target], start, end) {
    const from = start + matched.indexOf('[');
    const link = schema.marks.link.create({ href: withScheme(target) });
    // What is linked stays as it is, with its formats, comments, names and dates.
    const to = from + 1 + text.length;
    if (text)
      tr.addMark(from + 1, to, link)
        .delete(to, end)
        .delete(from, from + 1);
    else tr.replaceWith(from, end, schema.text(target, link.addToSet(tr.doc.resolve(from + 1).marks())));
    dispatch(tr);
    trackMarkdownUsage('link', 'input');
  },
};

const count = (text: string, character: string) => text.split(character).length - 1;

/** An address without the marks of the sentence after it. A bracket that it opens is its own. */
function withoutPunctuation(text: string): string {
  let word = text;
  const endsSentence = () =>
    /[.,;:!?'"’”。，；：！？、）]$/.test(word) || (word.endsWith(')') && count(word, ')') > count(word, '('));
  while (endsSentence()) word = word.slice(0, -1);
  return word;
}

/** `part` is where the word before the caret can hold an address: not everybody sets a blank beside one. */
const linkRule = (
  name: string,
  part: RegExp,
  pattern: RegExp,
  hrefOf: (text: string) => string,
): TypebehindRule => ({
  name,
  match(_state, text) {
    // A task's box, or a chip, is no letter of the word behind it.
    const word = /[^\s\ufffc]*$/.exec(text.slice(text.lastIndexOf(' ') + 1))![0];
    const place = part.exec(word);
    const found = place && withoutPunctuation(place[0]);
    if (!found || !pattern.test(found)) return null;
    const typed = word.slice(place.index);
    return [typed, found, typed.slice(found.length)];
  },
  getTriggerType: linkTrigger,
  process({ tr, schema }, dispatch, [, text], start) {
    dispatch(tr.addMark(start, start + text.length, schema.marks.link.create({ href: hrefOf(text) })));
  },
});

const url = linkRule('url', /^[^，。；！？、（）]+/, new RegExp(`^${address}$`, 'i'), withScheme);
/** No e-mail address holds these signs, or letters of Thai, Chinese, Japanese and Korean. Its name has at most 64. */
const beside = '\\s@()<>,;:"\\u0e00-\\u0e7f\\u2000-\\ud7af\\uff01-\\uff1f';
const email = linkRule(
  'email',
  new RegExp(`[^${beside}]{1,64}@[^${beside}]+`),
  // "root@10.0.0.5" is a computer, and "vue@3.4.1" a version.
  /@\S+\.\p{L}{2}[^.]*$/u,
  text => `mailto:${text}`,
);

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
