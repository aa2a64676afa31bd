import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../common/dom/inertDocument';
import { linesOf } from '../../../common/text/linesOf';
import { parseClipboardHtml } from '../../base/clipboard/parseClipboardHtml';
import { findAncestorPos } from '../../base/document/findNodes';
import { isAtEnd } from '../../base/document/places';
import { hasRole } from '../../base/schema/nodeRoles';
import { encodeBase64Text } from '../../base/text/base64';
import { parseLinkUrl } from '../../base/text/linkUrl';
import { ClipboardSerializer } from '../ClipboardSerializer';
import { textSlice } from '../textSlice';
import { createMarkdownParser } from './markdownParser';
import { trackMarkdownInHtml } from './trackMarkdownInHtml';

/** What makes blocks, or items, of a line. */
const blocks = ['blockquote', 'list', 'heading', 'lheading', 'hr'];

/** Amid a sentence a line goes on with it: "3. May" is a day there, and "- 5 °C" is cold. */
function goesOnInLine(text: string, { $from, $to }: Selection): boolean {
  if (text.includes('\n') || !$from.parent.isTextblock) return false;
  const before = $from.parent.textBetween(0, $from.parentOffset, null, '\ufffc');
  return /\S/.test(before) && (/\s$/.test(before) || !isAtEnd($to));
}

/**
 * The rules that don't count at a place. In a quote only its paragraphs' own formats make sense, and in a callout items
 * would lose their numbers and boxes.
 */
function rulesLeftOut(text: string, { state }: EditorView, $context: ResolvedPos): string[] {
  const box = findAncestorPos($context, node => hasRole(node, 'box'))?.nodeAfter;
  if (box?.type.name === 'blockquote') return [...blocks, 'image'];
  return box || goesOnInLine(text, state.selection) ? blocks : [];
}

let parser: ReturnType<typeof createMarkdownParser> | undefined;

/** Completes what markup needs to stand in a note. */
export function tidyMarkdownHtml(html: string): string {
  const root = parseInert(html);
  for (const empty of root.querySelectorAll('blockquote, li'))
    if (!empty.firstElementChild) empty.append(root.ownerDocument.createElement('p'));
  for (const link of root.querySelectorAll('a[href]')) {
    const full = parseLinkUrl(link.getAttribute('href'))?.full;
    if (full) link.setAttribute('href', full);
  }
  return root.innerHTML;
}

/** The HTML of a text that has markdown in it; nothing when it is only lines of text. */
function renderMarkdown(text: string, view: EditorView, $context: ResolvedPos): string | null {
  const { schema } = view.state;
  parser ??= createMarkdownParser(source => {
    const formula = schema.nodes.mathblock.create({ latex: encodeBase64Text(source) });
    return (ClipboardSerializer.fromSchema(schema).serializeNode(formula) as Element).outerHTML;
  });
  const leftOut = rulesLeftOut(text, view, $context);
  parser.disable(leftOut);
  try {
    const tokens = parser.parse(text, {});
    const isPlain = tokens.every(
      ({ type, children }) =>
        /^(?:paragraph_(?:open|close)|inline|blank_line)$/.test(type) &&
        (children ?? []).every(child => /^text(?:_special)?$/.test(child.type)),
    );
    if (isPlain) return null;
    const html = parser.renderer.render(tokens, parser.options, {}).replace(/\n(?=<[ou]l)/g, '');
    // A lone "-" or "1." is meant as it stands: as a list it would be an empty one.
    const shown = parseInert(html);
    if (!shown.textContent?.trim() && !shown.querySelector('hr, img, pre')) return null;
    setTimeout(() => trackMarkdownInHtml(html));
    return tidyMarkdownHtml(html);
  } finally {
    parser.enable(leftOut);
  }
}

/** Plain text as a slice: markdown as what it says, other text as one paragraph a line. */
export function markdownSlice(text: string, view: EditorView, $context: ResolvedPos): Slice {
  const html = renderMarkdown(linesOf(text).join('\n'), view, $context);
  return html ? parseClipboardHtml(view, html, $context) : textSlice(text, $context);
}
