import type { Node } from 'prosemirror-model';
import { trackMarkdownUsage } from '../../base/analytics/markdownUsage';
import { defaultHighlightColor } from '../../base/schema/editorConstants';
import type { TypebehindRule } from '../../base/text/TypebehindRule';
import { byPattern, deleteWithin } from '../../base/text/typedText';
import { InlineMarkerParser, type MarkedText } from './InlineMarkerParser';

const code: TypebehindRule = {
  name: 'code',
  match: byPattern(/`([^`]+)`$/),
  process({ tr, schema }, dispatch, _match, start, end, trigger) {
    tr.addMark(start + 1, end - 1, schema.marks.code.create());
    deleteWithin(tr, end - 1, end, trigger).delete(start, start + 1);
    trackMarkdownUsage('code', 'input');
    dispatch(tr);
  },
};

/** Signs at its end may close what stands around it. */
const typedAddress = /(?:[a-z][a-z\d+.-]*:\/\/|www\.)\S*?(?=[*=~^]*(?:\s|$))/gi;

/** The text of a line up to an offset, without what stands in code or in an address. */
function withoutCode(line: Node, text: string, end: number): string {
  let result = text;
  line.forEach((node, offset) => {
    if (!node.marks.some(({ type }) => type.name === 'code' || type.name === 'link')) return;
    const from = Math.max(0, offset - (end - text.length));
    const to = Math.min(text.length, offset + node.nodeSize - (end - text.length));
    if (from < to) result = result.slice(0, from) + 'x'.repeat(to - from) + result.slice(to);
  });
  return result.replace(typedAddress, address => 'x'.repeat(address.length));
}

/** What is a face or a tone, "^_^" and "好的~明天见~", and neither raised nor lowered, unless it stands at a letter. */
const notScripts: Partial<Record<MarkedText['name'], RegExp>> = {
  superscript: /^[^\p{L}\p{N}]+$/u,
  subscript: /\p{Lo}/u,
};

/** What has blanks inside is arithmetic, and what begins with a comma a list: "5 * 3 * 2", "a.*, b.*". */
const markedTexts = (text: string): MarkedText[] =>
  InlineMarkerParser.parse(text).filter(({ start, end, size, name }) => {
    const marked = text.slice(start + size, end - size);
    const isScript = !notScripts[name]?.test(marked) || /[\da-z)]/i.test(text.charAt(start - 1));
    return isScript && /^[^\s,;)](?:.*\S)?$/s.test(marked);
  });

const markdown: TypebehindRule = {
  name: 'markdown',
  match({ selection: { $from } }, text) {
    if (!/[*=~^]$/.test(text)) return null;
    const typed = $from.parent.textBetween(0, $from.parentOffset, null, '\ufffc');
    const plain = withoutCode($from.parent, text, typed.lastIndexOf(text) + text.length);
    // What was closed before and left alone is arithmetic, too: "2*3*4 =".
    return markedTexts(plain).some(({ end }) => end === text.length) ? [text, plain] : null;
  },
  process({ tr, schema }, dispatch, [, plain], start, end, trigger) {
    const marks = markedTexts(plain);
    const markers = marks.flatMap(mark => [
      { at: mark.start, size: mark.size },
      { at: mark.end - mark.size, size: mark.size },
    ]);
    deleteWithin(tr, end, end, trigger);
    for (const { at, size } of markers.sort((a, b) => b.at - a.at)) tr.delete(start + at, start + at + size);
    for (const { start: from, end: to, name } of marks) {
      const attrs = name === 'highlight' ? { bgColor: defaultHighlightColor } : null;
      const at = (offset: number, side: number) => tr.mapping.map(start + offset, side);
      tr.addMark(at(from, -1), at(to, -1), schema.marks[name].create(attrs));
      trackMarkdownUsage(name, 'input');
    }
    dispatch(tr);
  },
};

/** Markers around text that format it. */
export const markRules = [code, markdown];
