/*
 * Makes links from typed addresses, mail addresses and markdown links, and hands "[[" over to the
 * host. Patterns decide what matches, and the trigger type decides what becomes of the key that
 * set the rule off. Plain addresses keep their text and only gain a link mark, while a markdown
 * link is replaced by its shown text.
 */
import type { EditorState } from 'prosemirror-state';
import { trackMarkdownUsage } from '../../../../base/analytics/markdownUsage';
import { HostNotifier } from '../../../../base/host/hostNotifier';
import type { MatchResult, TriggerType, TypebehindRule } from '../TypebehindRule';
import { byPattern } from './typedText';

const address = '((?:(?:https?://|ftp://|www\\.)\\S+|[a-z0-9\\-.]+\\.(?:com|net|edu|org))(?:[:/#?]\\S*|\\b))';

const withScheme = (text: string) => (/^[a-z]+:\/\//i.test(text) ? text : `http://${text}`);

function isLinked({ doc, schema }: EditorState, from: number, to: number): boolean {
  // An empty range never counts as linked; otherwise one text node without the mark is enough to
  // say no.
  let isWhole = from < to;
  doc.nodesBetween(from, to, node => {
    if (node.isText && !schema.marks.link.isInSet(node.marks)) isWhole = false;
  });
  return isWhole;
}

/** The first Enter behind an address links it; the next one ends the line. A link that stands is let be. */
function linkTrigger(
  state: EditorState,
  [, text]: MatchResult,
  _start: number,
  end: number,
  trigger: string,
): TriggerType | undefined {
  // The match may begin with a space, so the range is counted back from `end`: with `end` at 20
  // and 11 characters, it is 9 to 20. After the first Enter has set the mark, the second one gets
  // here.
  if (isLinked(state, end - text.length, end)) return { skip: true };
  return trigger === '\n' ? { append: false, stopPropagation: true } : undefined;
}

const markdownLink: TypebehindRule = {
  name: 'markdownLink',
  match: byPattern(new RegExp(`(?:^|\\s)\\[([^\\]\\n\\r]*)]\\(${address}\\)$`, 'i')),
  getTriggerType: (_state, _match, _start, _end, trigger) =>
    trigger === '\n' ? { append: false, stopPropagation: true } : undefined,
  process({ tr, schema }, dispatch, [matched, text, target], start, end) {
    // A space matched before the bracket stays in the text: the bracket is then at index 1, and
    // the replacement begins one further on.
    const from = start + matched.indexOf('[');
    const href = withScheme(target);
    const link = schema.marks.link.create({ href });
    // Empty brackets show the address itself. The marks found just behind the bracket are kept,
    // with the link added.
    const shown = text || target;
    const marks = link.addToSet(tr.doc.resolve(from + 1).marks());
    dispatch(tr.replaceWith(from, end, schema.text(shown, marks)));
    trackMarkdownUsage('link', 'input');
  },
};

const linkRule = (name: string, pattern: RegExp, hrefOf: (text: string) => string): TypebehindRule => ({
  name,
  match: byPattern(pattern),
  getTriggerType: linkTrigger,
  process({ tr, schema }, dispatch, [, text], _start, end) {
    dispatch(tr.addMark(end - text.length, end, schema.marks.link.create({ href: hrefOf(text) })));
  },
});

const url = linkRule('url', new RegExp(`(?:^|\\s)${address}$`, 'i'), withScheme);
/**
 * A dot is needed somewhere after the "@", with at least one character on either side of it.
 */
const email = linkRule('email', /(?:^|\s)(\S+@\S+\.\S+)$/, text => `mailto:${text}`);

/** Two brackets ask the host for a note to link to. */
const quickInsert: TypebehindRule = {
  name: 'quickInsert',
  match: byPattern(/\[\[$/),
  process({ tr }, dispatch, _match, start, end) {
    // The deletion is dispatched first, and the host is told only once the running code has
    // finished.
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
