/*
 * Turns signs and addresses typed into a note into what they stand for: lists, tables, check
 * boxes, rules, code blocks, emoji and links. Each rule pairs a pattern that ends at the caret
 * with a test of the place, and its replacement works on a range over the pattern's first group,
 * without the blanks before it. Block signs are taken away by clearSign before a command or the
 * rule itself sees to the caret, so they return null. Inline rules swap the text and return the
 * node that the caret is to follow.
 */
import { escapeRegexChars } from '../../../common/search/searchTermMatcher';
import { emojiNamed, smileyAliasToSymbol } from '../../../common/text/emoticons';
import { addressRuns } from '../../../common/trust/addresses';
import { wrap } from '../../base/dom/changeNodes';
import { isSeeminglyEmpty } from '../../base/dom/emptiness';
import { twinOf } from '../../base/dom/liftOutOf';
import { closest, inlineAncestors } from '../../base/dom/walkNodes';
import { itemFor } from '../../base/lists/listQueries';
import { emptyParagraph, insertParagraphAfter, paragraphFor } from '../../base/paragraphs/paragraph';
import { fromInfo, selectRange } from '../../base/range/rangePoints';
import { itemAllowedInRange } from '../../base/structure/structureRules';
import {
  PHONE_NUMBER,
  SIMPLE_EMAIL,
  SIMPLE_URL,
  withoutTrailing,
  withScheme,
} from '../../base/text/addressPatterns';
import {
  compileTypebehindRegex,
  postlinkPatternFrag,
  prelinkPatternFrag,
  type TypebehindRule,
} from './TypebehindRule';

const allows = (item: string) => (caret: Range) => itemAllowedInRange(item, caret);
const isOutsideCode = (caret: Range) => !closest(caret.startContainer, '.vq-code');

/**
 * After the deletion the range is collapsed where the text was, so the node lands in that place.
 * It is handed back for rules that return it as the node before the caret.
 */
function replaceBy(matched: Range, node: Node): Node {
  matched.deleteContents();
  matched.insertNode(node);
  return node;
}

function linkTo(matched: Range, address: string, text: string): HTMLElement {
  const link = document.createElement('a');
  link.setAttribute('href', address);
  link.textContent = text;
  replaceBy(matched, link);
  return link;
}

/** Takes the typed sign away; a line that held nothing else stays a line, with the formatting that it had. */
function clearSign(matched: Range): HTMLElement | null {
  // Both are read before the deletion, while the range still stands in the typed text and its
  // formatting.
  const paragraph = paragraphFor(matched.startContainer);
  const formatting = inlineAncestors(matched.startContainer).reverse();
  matched.deleteContents();
  if (paragraph && isSeeminglyEmpty(paragraph)) {
    emptyParagraph(paragraph);
    const br = paragraph.firstChild!;
    // Each pass wraps what is then the first child, so the last element of the list ends up
    // outermost. The br is kept from before the first pass: its parent is now the innermost copy,
    // and a caret set there goes on writing in that formatting.
    for (const element of formatting) wrap(paragraph.firstChild!, twinOf(element));
    selectRange(fromInfo({ container: br.parentNode!, offset: 0 }));
  } else selectRange(matched);
  return paragraph;
}

const code: TypebehindRule = {
  name: 'code',
  regex: compileTypebehindRegex('```', true),
  matchBeginningOfLine: true,
  suppressTriggerKey: true,
  // Inside a block the sign closes it, but only on the last line; on an earlier one the backquotes
  // stay as code. Outside, the place must allow a block.
  contextReplaceable(caret) {
    const block = closest(caret.startContainer, '.vq-code');
    return block
      ? Boolean(block.lastElementChild?.contains(caret.startContainer))
      : itemAllowedInRange('CODE', caret);
  },
  insertReplacement(matched, _, editor) {
    const block = closest(matched.startContainer, '.vq-code');
    const line = clearSign(matched);
    if (!block) {
      editor.execCommand('codeblock');
      return null;
    }
    if (line && !line.textContent) line.remove();
    // The way on has to be found or made while the block is still in the note, as a block without
    // any text is removed right after. Opening and closing at once thus leaves no empty block
    // behind.
    const next = (block.nextElementSibling as HTMLElement | null) ?? insertParagraphAfter(block);
    if (!block.textContent) block.remove();
    editor.selection.selectStart(next);
    return null;
  },
};

/** What may follow an address in its sentence. */
const sentenceEnd = "[.,;:!?')\\]]*";

/** Links the address alone. */
function linkAddress(matched: Range, typed: string, targetOf: (address: string) => string): Node {
  const address = withoutTrailing(typed);
  const link = linkTo(matched, targetOf(address), address);
  if (address === typed) return link;
  const rest = document.createTextNode(typed.slice(address.length));
  link.after(rest);
  return rest;
}

const email: TypebehindRule = {
  name: 'email',
  regex: compileTypebehindRegex(SIMPLE_EMAIL + sentenceEnd),
  contextReplaceable: isOutsideCode,
  insertReplacement: (matched, [typed]) => linkAddress(matched, typed, address => `mailto:${address}`),
};

const emoji: TypebehindRule = {
  name: 'emoji',
  regex: compileTypebehindRegex(':([^\\s:]{1,40}):'),
  contextReplaceable: allows('EMOTICON'),
  // The first group is the whole ":smile:", the second the bare alias. An unknown alias is refused
  // here, which lets the replacement take its own lookup as given.
  accepts: ([, alias]) => Boolean(emojiNamed(alias)),
  insertReplacement: (matched, [, alias]) => replaceBy(matched, document.createTextNode(emojiNamed(alias)!)),
};

/**
 * Case counts here, unlike in the other rules. Aliases are escaped, as the bracket of ":)" would
 * otherwise have a meaning in the pattern. The pattern must reach the caret, so an alias that
 * merely begins a longer one can't win in its place.
 */
const smiley: TypebehindRule = {
  name: 'smiley',
  regex: compileTypebehindRegex([...smileyAliasToSymbol.keys()].map(escapeRegexChars).join('|'), false, true),
  contextReplaceable: allows('EMOTICON'),
  insertReplacement: (matched, [typed]) =>
    replaceBy(matched, document.createTextNode(smileyAliasToSymbol.get(typed) ?? typed)),
};

const hr: TypebehindRule = {
  name: 'hr',
  regex: compileTypebehindRegex('\\*{3,}|-{3,}|={3,}', true),
  matchBeginningOfLine: true,
  suppressTriggerKey: true,
  // Space and Tab leave "---" as it is, so a line may go on after its dashes.
  contextReplaceable: (caret, key) => key === 'Enter' && itemAllowedInRange('HR', caret),
  insertReplacement(matched, _, editor) {
    clearSign(matched);
    editor.execCommand('inserthorizontalrule');
    return null;
  },
};

const ol: TypebehindRule = {
  name: 'ol',
  regex: compileTypebehindRegex('(\\d{1,9})[.)]', true),
  matchBeginningOfLine: true,
  suppressTriggerKey: true,
  contextReplaceable: allows('TYPE_LIST'),
  insertReplacement(matched, [, number], editor) {
    clearSign(matched);
    editor.execCommand('insertorderedlist');
    // Looked up after the command, which has made the item. "5)" in a new list gives a start of 5,
    // "05." gives the same, and "1." needs no attribute.
    const item = itemFor(editor.getRange()?.startContainer);
    // An item that has joined the list above goes on with that list's numbers.
    if (Number(number) > 1 && item && !item.previousElementSibling)
      item.parentElement!.setAttribute('start', String(Number(number)));
    return null;
  },
};

const ul: TypebehindRule = {
  name: 'ul',
  regex: compileTypebehindRegex('\\*|-', true),
  matchBeginningOfLine: true,
  suppressTriggerKey: true,
  contextReplaceable: allows('TYPE_LIST'),
  insertReplacement(matched, _, editor) {
    clearSign(matched);
    editor.execCommand('insertunorderedlist');
    return null;
  },
};

const phone: TypebehindRule = {
  name: 'phone',
  regex: compileTypebehindRegex(PHONE_NUMBER),
  contextReplaceable: isOutsideCode,
  insertReplacement(matched, [number]) {
    // The address gets plain spaces for no-break ones, while the text stays as typed. The class is
    // what reopenPhoneLink looks for when more digits follow: it dissolves the link so that the
    // longer number is matched anew.
    const link = linkTo(matched, `tel:${number.replaceAll('\u00a0', ' ')}`, number);
    link.className = 'vq-phone';
    return link;
  },
};

const table: TypebehindRule = {
  name: 'table',
  regex: compileTypebehindRegex('((?:\\[\\s*\\]){2,})(?:x(\\d{1,3}))?', true),
  matchBeginningOfLine: true,
  suppressTriggerKey: true,
  contextReplaceable: allows('TABLE'),
  insertReplacement(matched, [, pairs, rows = '1'], editor) {
    clearSign(matched);
    // "[][][]x4" arrives as "[][][]" and "4": splitting at "]" yields four pieces, so three
    // columns, with four rows. Without the "x" part one row is made.
    editor.execCommand('inserttable', { columns: pairs.split(']').length - 1, rows: Number(rows) });
    return null;
  },
};

const todo: TypebehindRule = {
  name: 'todo',
  regex: compileTypebehindRegex('\\[[\\sx]?\\]'),
  suppressTriggerKey: true,
  contextReplaceable: allows('TODO'),
  // The box may be typed behind other words, as the rule isn't bound to the beginning of a line.
  // "[x]" and "[X]" run the command twice: once to make the box, once to tick it.
  insertReplacement(matched, [typed], editor) {
    clearSign(matched);
    editor.execCommand('inserttodo');
    if (/x/i.test(typed)) editor.execCommand('inserttodo', 'toggle');
    return null;
  },
};

const url: TypebehindRule = {
  name: 'url',
  regex: compileTypebehindRegex(SIMPLE_URL + sentenceEnd),
  accepts: ([address]) => !addressRuns(address),
  contextReplaceable: isOutsideCode,
  insertReplacement: (matched, [typed]) => linkAddress(matched, typed, withScheme),
};

const textlink: TypebehindRule = {
  name: 'textlink',
  regex: compileTypebehindRegex(`${prelinkPatternFrag}(${SIMPLE_URL})${postlinkPatternFrag}`),
  accepts: ([, , address]) => !addressRuns(address),
  contextReplaceable: isOutsideCode,
  // An empty label, as in "[](a.org)", shows the address instead. It still counts as a match,
  // since only the first group, the whole sign, must hold text.
  insertReplacement: (matched, [, label, address]) => linkTo(matched, withScheme(address), label || address),
};

/** From the setting that switches them on to the rules; the first that fits is taken. */
export const IMPLEMENTATIONS = {
  code: [code],
  email: [email],
  emoticon: [emoji, smiley],
  horizontalrule: [hr],
  list: [ol, ul],
  phone: [phone],
  table: [table],
  todo: [todo],
  url: [url, textlink],
} as const satisfies Record<string, readonly TypebehindRule[]>;
