import DOMPurify from 'dompurify';

/** Clip markup as elements that run nothing. */
export function readClip(markup: string): HTMLElement {
  // Those have no end tag in HTML.
  const html = markup.replace(/<\/(?:br|hr|img|col|area)>/g, '');
  const options = { RETURN_DOM: true, FORBID_TAGS: ['style', 'form'], ALLOW_DATA_ATTR: false };
  return DOMPurify.sanitize(html, options) as unknown as HTMLElement;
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
  heading.remove();
  return text;
}

const blocks = new Set(
  'DIV P H1 H2 H3 H4 H5 H6 UL OL DL DT DD TABLE BLOCKQUOTE PRE CENTER ADDRESS'.split(' '),
);
const kept: Record<string, string | undefined> = {
  B: 'b',
  STRONG: 'b',
  I: 'i',
  EM: 'i',
  CITE: 'i',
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

const escapeText = (text: string): string =>
  text.replace(
    /[&<>"]/g,
    mark => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' })[mark] as string,
  );

/** What a picture in the clip is in the note, as markup; empty when the note has no use for it. */
export type PictureMarkup = (image: HTMLImageElement) => string;

/**
 * Note markup of a clip: its texts, headings, lists, tables, pictures and emphasis. The page's fonts,
 * colours and layout stay behind, since the note has its own, for paper as for the dark.
 */
export function noteMarkup(clip: HTMLElement, picture: PictureMarkup): string {
  /** The line being written, and what `open` inline elements stand around it. */
  let line = '';
  let align = '';

  const endLine = (out: string[]): void => {
    const text = line.replace(/^(?:\s|<br\/>)+|(?:\s|<br\/>)+$/g, '');
    if (/[^\s<>]/.test(text.replace(/<[^>]*>/g, ''))) out.push(`<div${align}>${text}</div>`);
    line = '';
  };

  const inline = (node: Node, out: string[]): void => {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = escapeText((node.nodeValue ?? '').replace(/[ \t\r\n\f]+/g, ' '));
      line += /(?:^|\s|<br\/>)$/.test(line) ? text.trimStart() : text;
      return;
    }
    if (!(node instanceof HTMLElement) || isDecoration(node)) return;
    if (node instanceof HTMLImageElement) {
      const markup = picture(node);
      if (!markup) return;
      endLine(out);
      out.push(markup);
    } else if (node.nodeName === 'BR') {
      line += '<br/>';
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

  /** An inline element around its texts; one that holds blocks has nothing to stand around. */
  const wrapped = (element: HTMLElement, out: string[]): void => {
    const { fontWeight, fontStyle } = element.style;
    const tags = [kept[element.nodeName]];
    if (Number(fontWeight) >= 600 || fontWeight === 'bold') tags.push('b');
    if (fontStyle === 'italic') tags.push('i');
    const link = element instanceof HTMLAnchorElement && /^(?:https?|mailto|tel):/.test(element.href);
    const open = [...new Set(tags)].filter(Boolean).map(tag => `<${tag}>`);
    const close = open.map(tag => tag.replace('<', '</')).reverse();
    if (link) {
      open.unshift(`<a href="${escapeText(element.href)}">`);
      close.push('</a>');
    }
    const holdsBlocks = [...element.querySelectorAll('*')].some(
      inner => blocks.has(inner.nodeName) || inner.nodeName === 'IMG' || inner.nodeName === 'HR',
    );
    if (holdsBlocks || open.length === 0) {
      for (const child of element.childNodes) inline(child, out);
      return;
    }
    const before = line;
    line = '';
    for (const child of element.childNodes) inline(child, out);
    const text = /\s$/.test(before) || !before ? line.trimStart() : line;
    line = text.trim() ? `${before}${open.join('')}${text}${close.join('')}` : before + text;
  };

  const contentOf = (element: Element): string[] => {
    const out: string[] = [];
    const [outerLine, outerAlign] = [line, align];
    line = '';
    for (const child of element.childNodes) inline(child, out);
    endLine(out);
    [line, align] = [outerLine, outerAlign];
    return out;
  };

  /** A block's text as one line, for places that hold no other blocks. */
  const oneLine = (element: Element): string =>
    contentOf(element)
      .filter(part => part.startsWith('<div'))
      .map(part => part.replace(/^<div[^>]*>|<\/div>$/g, ''))
      .join(' ');

  const block = (element: HTMLElement, out: string[]): void => {
    const { nodeName } = element;
    const outer = align;
    const { textAlign } = element.style;
    if (textAlign) align = /^(?:center|right)$/.test(textAlign) ? ` style="text-align:${textAlign};"` : '';
    if (/^H[1-6]$/.test(nodeName)) {
      const text = oneLine(element);
      const pictures = contentOf(element).filter(
        part => part.startsWith('<vq-media') || part.startsWith('<img'),
      );
      if (text) out.push(`<${nodeName.toLowerCase()}>${text}</${nodeName.toLowerCase()}>`);
      out.push(...pictures);
    } else if (nodeName === 'UL' || nodeName === 'OL') {
      list(element, out);
    } else if (nodeName === 'TABLE') {
      table(element as HTMLTableElement, out);
    } else if (nodeName === 'PRE') {
      const code = (element.textContent ?? '').replace(/^\n|\s+$/g, '');
      if (code) out.push(`<div style="--vq-codeblock:true;">${escapeText(code)}</div>`);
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
    const items: string[] = [];
    const after: string[] = [];
    for (const item of element.children) {
      const inner = item.nodeName === 'LI' ? contentOf(item) : [];
      const nested = inner.filter(part => /^<[uo]l>/.test(part));
      const texts = inner.filter(part => part.startsWith('<div'));
      after.push(...inner.filter(part => !nested.includes(part) && !texts.includes(part)));
      if (texts.length > 0) items.push(`<li>${texts.join('')}</li>`);
      items.push(...nested);
      if (item.nodeName !== 'LI') list(item as HTMLElement, items);
    }
    if (items.length > 0) out.push(`<${tag}>${items.join('')}</${tag}>`);
    out.push(...after);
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

/** Numbers and signs that the page draws beside a list item: the note's lists draw their own. */
function isDecoration(element: HTMLElement): boolean {
  const { style, parentElement, previousSibling } = element;
  if (style.display === 'none') return true;
  return (
    parentElement?.nodeName === 'LI' &&
    !previousSibling &&
    element.nodeName === 'SPAN' &&
    style.position === 'absolute' &&
    (element.textContent ?? '').trim().length < 4
  );
}
