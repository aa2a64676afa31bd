import type { ResolvedPos } from 'prosemirror-model';
import { inertDocument } from '../../../common/dom/inertDocument';
import { findAncestorPos } from '../../base/utils/docUtils';
import {
  fragmentToHtml,
  htmlToFragment,
  removeZeroWidthSpaces,
  replaceElementTag,
} from '../../base/utils/domUtils';
import { base64ToBytes } from '../../base/utils/textCodecUtils';
import { normalizeDoc } from '../../base/vqml/markupNormalizer';
import { normalizeMarkup } from '../../base/vqml/readMarkup';
import { activeElements, isSafeAttribute } from '../../base/vqml/safeAttributes';
import { codeText, isInCodeBlock } from '../../base/vqml/staging/codeBlocks';
import { getStyleProperty, removeStyleProperty } from '../../base/vqml/styleUtils';

const sliceMarker = /^(\d+) (\d+) (.*)/s;

/** Links that are drawn as a picture under a transparent gradient. */
export function repairGradientLinks(html: string): string {
  if (!html.includes('linear-gradient')) return html;
  const fragment = htmlToFragment(html);
  let changed = false;
  for (const link of fragment.querySelectorAll('a[style*="background: linear-gradient"]')) {
    const background = getStyleProperty(link.getAttribute('style'), 'background') ?? '';
    const parts = /^linear-gradient\(transparent, transparent\)([^,]+),\s*(url\(.*\))$/.exec(background);
    if (!parts) continue;
    (link as HTMLElement).style.background = parts[2] + parts[1];
    const space = inertDocument.createElement('span');
    space.setAttribute('style', 'white-space: normal;');
    space.textContent = ' \u00a0';
    link.after(space);
    changed = true;
  }
  return changed ? fragmentToHtml(fragment) : html;
}

/** A file that is pasted is a resource of the note; any other embedded address would be a page in the page. */
function removeForeignEmbeds(root: ParentNode): void {
  for (const embed of root.querySelectorAll('embed')) {
    if (!embed.getAttribute('data-hash') && !embed.getAttribute('hash') && !embed.id) embed.remove();
    for (const name of ['src', 'url', 'data-url'])
      if (/^\s*(?:https?:|\/\/)/i.test(embed.getAttribute(name) ?? '')) embed.removeAttribute(name);
  }
}

/** Removes what could run or load, or claims to be content that only this editor writes. */
export function removeActiveContent(root: ParentNode): void {
  for (const element of root.querySelectorAll(activeElements)) element.remove();
  removeForeignEmbeds(root);
  for (const element of root.querySelectorAll('*'))
    for (const { name, value } of Array.from(element.attributes))
      if (!isSafeAttribute(element, name, value) || /^(?:data-)?(?:plaintext|revealed)$/i.test(name))
        element.removeAttributeNode(element.getAttributeNode(name)!);
}

/** The lines that this editor wrote beside the text of a copied code block. */
function storedLines(style: string | null): string | null {
  const code = getStyleProperty(style, '--vq-code');
  if (!code) return null;
  try {
    const lines = JSON.parse(new TextDecoder().decode(base64ToBytes(code)));
    return Array.isArray(lines) ? lines.join('\n') : null;
  } catch {
    return null;
  }
}

/** Copied code has elements and no-break spaces in it, so that other programs keep its lines. */
export function readCodeBlocks(root: ParentNode): void {
  for (const block of root.querySelectorAll('div[style*="-vq-codeblock:"]'))
    block.textContent =
      storedLines(block.getAttribute('style')) ?? codeText(block, false).replace(/\u00a0/g, ' ');
}

/** A block that holds nothing but embedded files gets a character for the paragraph around them. */
export function spaceEmbedBlocks(root: ParentNode): void {
  for (const block of root.querySelectorAll('[style*="-vq-clipboard"]'))
    if (block.firstChild && Array.from(block.childNodes).every(child => child.nodeName === 'EMBED'))
      block.prepend('\u3000');
}

const blockNames =
  /^(?:ADDRESS|ARTICLE|ASIDE|BLOCKQUOTE|BODY|BR|CAPTION|CENTER|DD|DETAILS|DIV|DL|DT|FIELDSET|FIGCAPTION|FIGURE|FOOTER|FORM|H[1-6]|HEADER|HGROUP|HR|LI|MAIN|NAV|OL|P|PRE|SECTION|SUMMARY|TABLE|TBODY|TD|TFOOT|TH|THEAD|TR|COL|COLGROUP|UL)$/;

/**
 * Spaces and line ends in HTML are as a browser shows them: one space for a run, none at the edges of a
 * line. Preformatted text keeps its own.
 */
function collapseWhitespace(root: Node): void {
  let last: Text | null = null;
  let atStart = true;
  const endLine = () => {
    if (last?.data.endsWith(' ')) last.data = last.data.slice(0, -1);
    last = null;
    atStart = true;
  };
  const walk = (node: Node, preformatted: boolean) => {
    for (const child of Array.from(node.childNodes)) {
      if (child.nodeType === Node.COMMENT_NODE) child.remove();
      else if (child.nodeType === Node.TEXT_NODE) {
        const text = child as Text;
        if (preformatted) {
          last = null;
          atStart = false;
          continue;
        }
        let data = text.data.replace(/[ \t\r\n\f]+/g, ' ');
        if (atStart || (last as Text | null)?.data.endsWith(' ')) data = data.replace(/^ /, '');
        text.data = data;
        if (data) {
          last = text;
          atStart = false;
        } else text.remove();
      } else if (child.nodeType === Node.ELEMENT_NODE) {
        const { whiteSpace } = (child as HTMLElement).style ?? {};
        const pre = whiteSpace
          ? whiteSpace.startsWith('pre')
          : preformatted || child.nodeName === 'PRE' || isInCodeBlock(child as Element);
        const block = blockNames.test(child.nodeName);
        if (block) endLine();
        else if (!child.firstChild) {
          last = null;
          atStart = false;
        }
        walk(child, pre);
        if (block) endLine();
      }
    }
  };
  walk(root, false);
  endLine();
}

const shows = 'img, embed, br, hr, vq-media, vq-todo, vq-crypt, td, th, svg, video, audio, input';
const emptied = 'span, a, b, strong, i, em, u, s, sub, sup, font, p, div, h1, h2, h3, h4, h5, h6, li, ul, ol';

/** Removes elements that show nothing, and writes lines that hold only a placeholder as empty lines. */
function tidyEmptyElements(root: Element | DocumentFragment): void {
  const isAllBlank = !/[^\s\u00a0]/.test(root.textContent!);
  for (const element of Array.from(root.querySelectorAll(emptied)).reverse()) {
    const text = element.textContent!;
    if (/[^ \t\r\n\f\u00a0]/.test(text) || element.querySelector(shows)) continue;
    const href = element.getAttribute('href');
    // The link of a picture that was left out: an address among text says nothing.
    if (href && isAllBlank) element.textContent = href;
    else if (!text || href) element.remove();
    else if (/^(?:P|DIV|H[1-6])$/.test(element.nodeName) && text.includes('\u00a0')) {
      element.replaceChildren(inertDocument.createElement('br'));
      replaceElementTag(element, 'p');
    }
  }
}

/** Declarations that only repeat what text looks like anyway. */
function removeIdleDeclarations(element: Element): void {
  const style = element.getAttribute('style')!;
  let rest = style;
  if (/^(?:normal|[1-4]00)$/.test(getStyleProperty(rest, 'font-weight') ?? ''))
    rest = removeStyleProperty(rest, 'font-weight');
  if (/^(?:start|left|initial|auto|-webkit-auto)$/.test(getStyleProperty(rest, 'text-align') ?? ''))
    rest = removeStyleProperty(rest, 'text-align');
  // Links are underlined by the editor itself.
  if (element.closest('a[href]')) rest = removeStyleProperty(rest, 'text-decoration');
  if (rest !== style) element.setAttribute('style', rest);
}

/** What other programs write to say something else than they seem to. */
function repairSourceQuirks(root: ParentNode): void {
  // An online editor wraps all that is copied in a "bold" element that isn't.
  for (const wrapper of root.querySelectorAll('b[style*="font-weight"], strong[style*="font-weight"]'))
    if (/^(?:normal|[1-4]00)$/.test(getStyleProperty(wrapper.getAttribute('style'), 'font-weight') ?? ''))
      wrapper.replaceWith(...wrapper.childNodes);
  for (const element of root.querySelectorAll('[style*="display"], [style*="mso-hide"]')) {
    const style = element.getAttribute('style');
    if (getStyleProperty(style, 'display') === 'none' || getStyleProperty(style, 'mso-hide') === 'all')
      element.remove();
  }
  for (const element of root.querySelectorAll('[style]')) removeIdleDeclarations(element);
  for (const underline of root.querySelectorAll('a[href] u')) underline.replaceWith(...underline.childNodes);
  // An item holds lines of text: a heading would end its list, and leave an empty item behind.
  for (const heading of root.querySelectorAll('li :is(h1, h2, h3, h4, h5, h6)'))
    replaceElementTag(heading, 'p');
  for (const column of root.querySelectorAll<HTMLElement>('col[width]'))
    column.style.width ||= `${column.getAttribute('width')}px`;
  // A spreadsheet gives its tables no width but that of their columns.
  for (const table of root.querySelectorAll<HTMLElement>('table[style*="width"]'))
    if (Number.parseInt(table.style.width, 10) === 0) table.style.width = '';
  for (const br of root.querySelectorAll('br.Apple-interchange-newline')) br.remove();
  for (const pre of root.querySelectorAll('pre')) pre.textContent = codeText(pre, true).replace(/\n$/, '');
}

/** A code editor copies preformatted lines in a typewriter font: that is a block of code. */
function recogniseCode(root: ParentNode): void {
  const [block, ...more] = root.children;
  if (more.length || block?.nodeName !== 'DIV') return;
  const style = block.getAttribute('style');
  const font = getStyleProperty(style, 'font-family') ?? '';
  if (!getStyleProperty(style, 'white-space')?.startsWith('pre')) return;
  if (!/mono|consolas|menlo|monaco|courier/i.test(font)) return;
  const text = codeText(block, true).replace(/\n$/, '');
  const pre = inertDocument.createElement('pre');
  pre.textContent = text.replace(/\u00a0/g, ' ');
  if (text.includes('\n')) block.replaceWith(pre);
}

/** Whether this editor wrote the HTML: it carries the marker of a slice. */
const isOwn = (root: ParentNode) =>
  Array.from(root.querySelectorAll('[data-pm-slice]')).some(element =>
    sliceMarker.test(element.getAttribute('data-pm-slice')!),
  );

/** Brings HTML from elsewhere into the shape of note markup; inside an unsplittable block it stays as it is. */
export function normalizeForeignMarkup(
  node: Element | DocumentFragment,
  $context?: ResolvedPos,
): Element | DocumentFragment {
  if (isOwn(node)) return node;
  recogniseCode(node);
  repairSourceQuirks(node);
  collapseWhitespace(node);
  tidyEmptyElements(node);
  if ($context && findAncestorPos($context, ancestor => !!ancestor.type.spec.unsplittable)) return node;
  const fragment = normalizeMarkup(node, doc => normalizeDoc(doc, false, true));
  removeZeroWidthSpaces(fragment);
  // What was set aside becomes ordinary blocks right after the paste.
  for (const aside of fragment.querySelectorAll('foreign-content'))
    aside.setAttribute('data-simplify-on-paste', 'true');
  return fragment;
}
