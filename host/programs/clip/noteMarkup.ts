import DOMPurify from 'dompurify';
import { addressRuns, parseAddress } from '../../../src/common/trust/addresses';

/** Clip markup as elements that run nothing, with their lines and formats where a note can have them. */
export function readClip(markup: string): HTMLElement {
  // Those have no end tag in HTML. What a picture holds is for browsers that can't show the video or drawing.
  const html = markup.replace(/(<img\b[^>]*>).*?<\/img>/gs, '$1').replace(/<\/(?:br|hr|col|area)>/g, '');
  const options = {
    RETURN_DOM: true,
    FORBID_TAGS: ['style', 'form'],
    ALLOW_DATA_ATTR: false,
    ALLOW_UNKNOWN_PROTOCOLS: true,
  };
  const clip = DOMPurify.sanitize(html, options) as unknown as HTMLElement;
  for (const element of clip.querySelectorAll<HTMLElement>('a, b, em, i, small, span, strong'))
    if (isLine(element)) wrapIn('div', element);
  for (const format of clip.querySelectorAll(formats.join())) formatWords(format.nodeName, format);
  emphasiseWords(clip);
  return clip;
}

/** There a page's lines stand beside one another. */
const isRow = ({ display, flexDirection }: CSSStyleDeclaration) =>
  /flex|grid/.test(display) && !flexDirection.startsWith('column');

/** Pages give names, dates and links a line of their own by style alone. */
const isLine = (element: HTMLElement) =>
  /^(?:block|flex|grid)$/.test(element.style.display) &&
  element.style.position !== 'absolute' &&
  !element.style.cssFloat &&
  !(element.parentElement && isRow(element.parentElement.style)) &&
  !element.closest('pre, q, h1, h2, h3, h4, h5, h6');

function wrapIn(name: string, node: ChildNode): void {
  const box = document.createElement(name);
  node.replaceWith(box);
  box.append(node);
}

const isBold = ({ fontWeight }: CSSStyleDeclaration) => Number(fontWeight) >= 600 || fontWeight === 'bold';

/** Whether it is a box, or lies around some. */
const isAround = (node: Node): node is HTMLElement =>
  node instanceof HTMLElement && (node.matches(boxSelector) || node.querySelector(boxSelector) !== null);

/** A format around boxes is one of the words in them. */
function formatWords(name: string, outer: Element): void {
  if (!isAround(outer)) return;
  for (const part of [...outer.childNodes]) {
    if (isAround(part)) formatWords(name, part);
    else if (!isDecoration(part)) wrapIn(name, part);
  }
}

/** A note has bold words, but no bold boxes: they hand it on to what is in them, from the outermost on. */
function emphasiseWords(clip: HTMLElement): void {
  for (const box of clip.querySelectorAll<HTMLElement>('*')) {
    const { fontWeight } = box.style;
    if (!isBold(box.style) && (fontWeight || !box.matches('b, strong'))) continue;
    if (!isAround(box) || box.closest('h1, h2, h3, h4, h5, h6, th, pre')) continue;
    for (const part of [...box.childNodes]) {
      const ownWeight = part instanceof HTMLElement && part.style.fontWeight.replace('inherit', '');
      if (ownWeight || isDecoration(part)) continue;
      if (isAround(part)) part.style.fontWeight = 'bold';
      else wrapIn('b', part);
    }
  }
}

/** Behind other text a smaller heading is that of a part. */
function headsPart(heading: Element, clip: HTMLElement): boolean {
  if (!heading.matches('h2')) return false;
  const before = clip.ownerDocument.createRange();
  before.setStart(clip, 0);
  before.setEndBefore(heading);
  return String(before).trim() !== '';
}

/**
 * The name of the note. Pages add their site's name to that of the article: where the clip starts with
 * the article's own heading, that is the name, and needn't stand in the note again.
 */
export function takeTitle(clip: HTMLElement, pageTitle: string): string {
  const heading = clip.querySelector('h1, h2');
  const text = (heading?.textContent ?? '').replace(/\s+/g, ' ').trim();
  const title = pageTitle.replace(/\s+/g, ' ').trim();
  if (!heading || !text || (title && !title.toLowerCase().includes(text.toLowerCase()))) return title;
  if (headsPart(heading, clip)) return title || text;
  heading.remove();
  return text;
}

const blocks = new Set(
  'DIV P H1 H2 H3 H4 H5 H6 UL OL DL DT DD TABLE BLOCKQUOTE PRE CENTER ADDRESS'.split(' '),
);
const blockSelector = `${[...blocks].join()},IMG,HR`;
const boxSelector = `${blockSelector},LI,CAPTION,COL,THEAD,TBODY,TFOOT,TR,TD,TH`;
const kept: Record<string, string | undefined> = {
  B: 'b',
  STRONG: 'b',
  I: 'i',
  EM: 'i',
  CITE: 'i',
  Q: 'q',
  U: 'u',
  INS: 'u',
  S: 's',
  STRIKE: 's',
  DEL: 's',
  CODE: 'code',
  KBD: 'code',
  TT: 'code',
  SAMP: 'code',
  SUB: 'sub',
  SUP: 'sup',
};

/** Styles say what is bold, too, and a quote has its marks only once. */
const formats = Object.keys(kept).filter(name => !['b', 'q'].includes(kept[name]!));

const escapeText = (text: string): string =>
  text.replace(
    /[&<>"]/g,
    mark => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[mark] as string,
  );

/** The note's own copy of a picture, as markup; nothing where the host has none. */
export type PictureMarkup = (image: HTMLImageElement) => string | undefined;

/** Pictures smaller than this are signs and counters. */
const leastPicture = 24;

function isSign(image: HTMLImageElement): boolean {
  const size = ['width', 'height'].map(side => Number.parseFloat(image.getAttribute(side) ?? '0') || 0);
  return size.every(length => length > 0 && length < leastPicture);
}

/** A picture that stayed on the web is a link, by the words that the page has for it; a sign is a letter. */
function pictureLink(image: HTMLImageElement): string {
  const { alt, src } = image;
  const text = alt.trim();
  if (!text) return '';
  return /^https?:/.test(src) && !isSign(image)
    ? `<a href="${escapeText(src)}">${escapeText(text)}</a>`
    : escapeText(text);
}

const gap = /[ \t\r\n\f]/;
const gaps = /[ \t\r\n\f]+/g;
const lineBreak = '<br/>';

/** A line begins and ends with what it says. */
function trimLine(text: string): string {
  let start = 0;
  let end = text.length;
  for (;;) {
    if (start < end && gap.test(text[start])) start++;
    else if (text.startsWith(lineBreak, start)) start += lineBreak.length;
    else break;
  }
  for (;;) {
    if (end > start && gap.test(text[end - 1])) end--;
    else if (end > start && text.endsWith(lineBreak, end)) end -= lineBreak.length;
    else break;
  }
  return text.slice(start, end);
}

const needsNoGap = (line: string) => !line || gap.test(line[line.length - 1]) || line.endsWith(lineBreak);

/** Pages that number their code put its lines into a list or a table. */
const linesOfCode = new Set([...blocks, 'LI', 'TR']);

/** Code as it stands: pages end its lines by a sign, a break or a box of their own. */
function codeOf(element: Element): string {
  let code = '';
  for (const child of element.childNodes) {
    if (child.nodeType === Node.TEXT_NODE) code += child.nodeValue;
    else if (child.nodeName === 'BR') code += '\n';
    else if (child instanceof HTMLElement && !isDecoration(child)) {
      const isLine = linesOfCode.has(child.nodeName) || /^(?:block|flex|grid)$/.test(child.style.display);
      if (isLine && code && !code.endsWith('\n')) code += '\n';
      code += codeOf(child);
      if (isLine && !code.endsWith('\n')) code += '\n';
    }
  }
  return code;
}

/** How a text's white space shows, which its element or one around it says. */
function whiteSpaceOf(node: Node): string {
  for (let outer = node.parentElement; outer; outer = outer.parentElement)
    if (outer.style.whiteSpace) return outer.style.whiteSpace;
  return 'normal';
}

/** A text as a line of a note holds it: its breaks and its indents too, where the page shows them. */
function lineText(node: Node): string {
  const text = escapeText(node.nodeValue ?? '');
  const whiteSpace = whiteSpaceOf(node);
  if (!/^(?:pre|break-spaces)/.test(whiteSpace)) return text.replace(gaps, ' ');
  const spaced =
    whiteSpace === 'pre-line' ? text : text.replace(/\t/g, '    ').replace(/^ +| {2,}/gm, keepGap);
  return spaced.replace(/\r?\n/g, lineBreak);
}

const keepGap = (blanks: string) => '\u00a0'.repeat(blanks.length);

/**
 * Note markup of a clip: its texts, headings, lists, tables, pictures and emphasis. The page's fonts,
 * colours and layout stay behind, since the note has its own, for paper as for the dark.
 */
export function noteMarkup(clip: HTMLElement, picture: PictureMarkup): string {
  /** The line being written, how it stands, and the start tag of the link that all of it belongs to. */
  let line = '';
  let align = '';
  let link = '';

  const endLine = (out: string[]): void => {
    const text = trimLine(line).replace(/<\/([bi])><\1>/g, '');
    if (text.replace(/<[^>]*>/g, '').trim()) {
      out.push(`<div${align}>${link && !text.includes('<a ') ? `${link}${text}</a>` : text}</div>`);
    }
    line = '';
  };

  const inline = (node: Node, out: string[]): void => {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = lineText(node);
      line += needsNoGap(line) ? text.replace(/^[ \t\r\n\f]+/, '') : text;
      return;
    }
    if (!(node instanceof HTMLElement) || isDecoration(node)) return;
    if (node instanceof HTMLImageElement) {
      const markup = isSign(node) ? undefined : picture(node);
      if (markup) {
        endLine(out);
        out.push(markup);
      } else {
        line += node.closest('a[href]') ? escapeText(node.alt.trim()) : pictureLink(node);
      }
    } else if (node.nodeName === 'BR') {
      line += lineBreak;
    } else if (node.nodeName === 'HR') {
      endLine(out);
      out.push('<hr/>');
    } else if (blocks.has(node.nodeName)) {
      endLine(out);
      block(node, out);
    } else {
      wrapped(node, out);
    }
  };

  /** An inline element around its texts. One that holds blocks stands around none, but links them. */
  const wrapped = (element: HTMLElement, out: string[]): void => {
    const { fontStyle, verticalAlign } = element.style;
    const tags = [kept[element.nodeName]];
    if (isBold(element.style)) tags.push('b');
    if (fontStyle === 'italic') tags.push('i');
    // Without it, a price of 12 and 99 cents would be 1299.
    if (/^su[bp]/.test(verticalAlign)) tags.push(verticalAlign === 'sub' ? 'sub' : 'sup');
    const open = [...new Set(tags)].filter(Boolean).map(tag => `<${tag}>`);
    const close = open.map(tag => tag.replace('<', '</')).reverse();
    const isLink =
      element instanceof HTMLAnchorElement &&
      parseAddress(element.getAttribute('href')) !== undefined &&
      !addressRuns(element.href);
    if (isLink) {
      open.unshift(`<a href="${escapeText(element.href)}">`);
      close.push('</a>');
    }
    if (open.length === 0 || element.querySelector(blockSelector)) {
      const outer = link;
      if (isLink) {
        endLine(out);
        link = open[0];
      }
      for (const child of element.childNodes) inline(child, out);
      if (isLink) endLine(out);
      link = outer;
      return;
    }
    const startsApart = /^\s/.test(element.textContent ?? '') && !needsNoGap(line);
    const before = startsApart ? `${line} ` : line;
    line = '';
    for (const child of element.childNodes) inline(child, out);
    line = line.trim() ? `${before}${open.join('')}${line}${close.join('')}` : before;
  };

  const partsOf = (nodes: Iterable<Node>): string[] => {
    const out: string[] = [];
    const [outerLine, outerAlign] = [line, align];
    line = '';
    for (const node of nodes) inline(node, out);
    endLine(out);
    [line, align] = [outerLine, outerAlign];
    return out;
  };
  const contentOf = (element: Element): string[] => partsOf(element.childNodes);

  const block = (element: HTMLElement, out: string[]): void => {
    const { nodeName } = element;
    const outer = align;
    const { textAlign } = element.style;
    if (textAlign) align = /^(?:center|right)$/.test(textAlign) ? ` style="text-align:${textAlign};"` : '';
    if (/^H[1-6]$/.test(nodeName)) {
      const inner = contentOf(element);
      const isLine = (part: string) => part.startsWith('<div');
      const lines = inner.filter(isLine).map(part => part.replace(/^<div[^>]*>|<\/div>$/g, ''));
      if (lines.length > 0)
        out.push(`<${nodeName.toLowerCase()}>${lines.join(' ')}</${nodeName.toLowerCase()}>`);
      // A heading is one line: what else the page has put into it follows.
      out.push(...inner.filter(part => !isLine(part)));
    } else if (nodeName === 'UL' || nodeName === 'OL') {
      list(element, out);
    } else if (nodeName === 'TABLE') {
      table(element as HTMLTableElement, out);
    } else if (nodeName === 'PRE') {
      const code = codeOf(element).replace(/^\n|\s+$/g, '');
      if (code) out.push(`<div style="--vq-codeblock:true;">${escapeText(code)}</div>`);
      const pictures = [...element.querySelectorAll('img')].filter(image => !isSign(image));
      out.push(...pictures.map(picture).filter(markup => markup !== undefined));
    } else if (nodeName === 'BLOCKQUOTE') {
      const inner = contentOf(element);
      if (inner.length > 0 && inner.every(part => part.startsWith('<div'))) {
        const lines = inner.map(part => part.replace(/^<div/, '<p').replace(/<\/div>$/, '</p>'));
        out.push(`<div style="--vq-blockquote:true;">${lines.join('')}</div>`);
      } else {
        out.push(...inner);
      }
    } else {
      out.push(...contentOf(element));
    }
    align = outer;
  };

  const list = (element: HTMLElement, out: string[]): void => {
    const tag = element.nodeName.toLowerCase();
    let items: string[] = [];
    let first = Math.max(1, (element as HTMLOListElement).start || 1);
    let next = first;
    const endList = () => {
      const start = tag === 'ol' && first > 1 ? ` start="${first}"` : '';
      if (items.length > 0) out.push(`<${tag}${start}>${items.join('')}</${tag}>`);
      items = [];
      first = next;
    };
    align = '';
    // Old pages indent their texts by lists without items.
    if (![...element.children].some(({ nodeName }) => /^(?:LI|UL|OL)$/.test(nodeName))) {
      out.push(...contentOf(element));
      return;
    }
    for (const item of element.childNodes) {
      const inner: string[] = [];
      if (item.nodeName === 'UL' || item.nodeName === 'OL') list(item as HTMLElement, inner);
      else inner.push(...partsOf(item.nodeName === 'LI' ? item.childNodes : [item]));
      let isBegun = false;
      for (const part of inner) {
        const isText = part.startsWith('<div');
        const last = items[items.length - 1] ?? '';
        if (isText && !isBegun) {
          items.push(`<li>${part}</li>`);
          isBegun = true;
          next++;
        } else if (isText && last.startsWith('<li>')) {
          items[items.length - 1] = last.replace('</li>', () => `${part}</li>`);
        } else if (/^<[uo]l[ >]/.test(part)) {
          items.push(part);
        } else {
          // The note's items hold no pictures, and no text behind a list of their own: the list goes on behind it.
          endList();
          out.push(part);
        }
      }
    }
    endList();
  };

  const table = (element: HTMLTableElement, out: string[]): void => {
    if (element.caption) out.push(...contentOf(element.caption));
    const rows = [...element.rows].filter(row => row.closest('table') === element);
    const isData =
      rows.length > 1 && rows.some(row => row.cells.length > 1) && !element.querySelector('table');
    if (!isData) {
      // Old pages lay themselves out in tables.
      for (const row of rows) for (const cell of row.cells) out.push(...contentOf(cell));
      return;
    }
    const cell = (source: HTMLTableCellElement): string => {
      const spans = (['colspan', 'rowspan'] as const)
        .filter(name => Number(source.getAttribute(name)) > 1)
        .map(name => ` ${name}="${Number(source.getAttribute(name))}"`);
      const parts = contentOf(source).filter(part => !/^<(?:table|hr)/.test(part));
      const lines = parts.map(part =>
        source.nodeName === 'TH' ? part.replace(/^(<div[^>]*>)(.*)(<\/div>)$/s, '$1<b>$2</b>$3') : part,
      );
      return `<td${spans.join('')}>${lines.join('') || '<div><br/></div>'}</td>`;
    };
    const body = rows.map(row => `<tr>${[...row.cells].map(cell).join('')}</tr>`).join('');
    out.push(`<table><tbody>${body}</tbody></table>`);
  };

  return `<vq-note>${contentOf(clip).join('') || '<div><br/></div>'}</vq-note>`;
}

/**
 * What the page shows nobody, and the numbers and signs that it draws beside its list items: the note's
 * lists draw their own.
 */
function isDecoration(element: Node): boolean {
  if (!(element instanceof HTMLElement)) return false;
  const { style, parentElement, previousSibling } = element;
  if (style.display === 'none' || style.visibility === 'hidden' || style.opacity === '0') return true;
  const isTiny = style.width === '1px' && style.height === '1px';
  // Texts for those who listen, which often say once more what the page shows beside them.
  if (style.position === 'absolute' && (isTiny || style.clip || /^-\d{3}/.test(style.left))) return true;
  return (
    parentElement?.nodeName === 'LI' &&
    !previousSibling &&
    element.nodeName === 'SPAN' &&
    style.position === 'absolute' &&
    (element.textContent ?? '').trim().length < 4
  );
}
