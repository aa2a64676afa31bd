import { parseInert } from '../../../../common/dom/inertDocument';

const blocks = 'center|div|p|h[1-6]|ul|ol|table|blockquote|pre|section|article|aside|header|footer|nav|form';
const pieces = 'span|font|b|i|u|s|strong|em|label|button';
/** Section breaks are hidden, too, but mean something where they stand. */
const hiddenStart = new RegExp(
  `<(${blocks}|${pieces})\\b(?![^<>]*section-break)[^<>]*\\sstyle\\s*=\\s*["'][^<>"']*display\\s*:\\s*none[^<>]*>`,
  'gi',
);
const isPiece = new RegExp(`^(?:${pieces})$`, 'i');

/**
 * Takes out what a note holds unseen: a service's data, or text that another page had hidden. It is saved again
 * as it came, behind all blocks.
 */
export function cutHiddenElements(markup: string): { markup: string; hidden: string } {
  if (!/display\s*:\s*none/i.test(markup)) return { markup, hidden: '' };
  let visible = '';
  let hidden = '';
  let at = 0;
  hiddenStart.lastIndex = 0;
  for (let start = hiddenStart.exec(markup); start; start = hiddenStart.exec(markup)) {
    const [tag, name] = start;
    // The title of a code block or of a column may say so, too, and stands in the style.
    const opened = parseInert(tag).firstElementChild;
    if (!(opened instanceof HTMLElement) || opened.style.display !== 'none') continue;
    const end = tag.endsWith('/>') ? hiddenStart.lastIndex : closingEnd(markup, name, hiddenStart.lastIndex);
    if (end < 0) continue;
    visible += markup.slice(at, start.index);
    const element = markup.slice(start.index, end);
    // Between blocks, a piece of a line would open a line of its own.
    hidden += isPiece.test(name) ? `<div style="display:none">${element}</div>` : element;
    at = end;
    hiddenStart.lastIndex = end;
  }
  return { markup: visible + markup.slice(at), hidden };
}

/** Where the element of this name ends whose content starts here; -1 when it never does. */
function closingEnd(markup: string, name: string, from: number): number {
  const tag = new RegExp(`<(/?)${name}\\b[^<>]*?(/?)>`, 'gi');
  tag.lastIndex = from;
  let depth = 1;
  for (let match = tag.exec(markup); match; match = tag.exec(markup)) {
    if (match[1]) depth--;
    else if (!match[2]) depth++;
    if (!depth) return tag.lastIndex;
  }
  return -1;
}
