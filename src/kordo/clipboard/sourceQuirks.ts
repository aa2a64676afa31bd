import { parseColour } from '../../common/colour/parseColour';
import { inertDocument } from '../../common/dom/inertDocument';
import { repairForeignMarkup } from '../../common/foreignMarkup/repairForeignMarkup';
import { fragmentToHtml, htmlToFragment, replaceElementTag, replaceWithAll } from '../base/page/domNodes';
import { getStyleProperty, removeStyleProperty } from '../base/vqml/styles';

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

const shows = 'img, embed, br, hr, vq-media, vq-todo, vq-crypt, td, th, svg, video, audio, input';
const emptied =
  'span, a, b, strong, i, em, u, s, sub, sup, font, p, div, h1, h2, h3, h4, h5, h6, ul > li, ul, ol';

/** Removes elements that show nothing, and writes lines that hold only a placeholder as empty lines. */
export function tidyEmptyElements(root: Element | DocumentFragment): void {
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
  if (element.closest('a[href]'))
    for (const name of ['text-decoration', 'text-decoration-line']) rest = removeStyleProperty(rest, name);
  if (rest !== style) element.setAttribute('style', rest);
}

const channelsOf = (colour: string): number[] => (colour.match(/[\d.]+/g) ?? []).slice(0, 3).map(Number);

/** White, black, or a shade between them. */
function isGrey(colour: string): boolean {
  const channels = channelsOf(colour);
  return channels.length === 3 && Math.max(...channels) - Math.min(...channels) <= 40;
}

/** Bright, as what people mark black text with. Pages are mostly pale or dark. */
function isMarkers(colour: string): boolean {
  const [red, green, blue] = channelsOf(colour);
  const isVivid = Math.max(red, green, blue) - Math.min(red, green, blue) >= 80;
  return isVivid && 0.3 * red + 0.6 * green + 0.1 * blue >= 140;
}

/**
 * A browser writes the page's own background into each piece that is copied from it, and nothing tells it from a
 * marker's colour but that the marker leaves some of the phrase out, or is bright.
 */
function removePageBackground(root: ParentNode): void {
  const isComputed = /-webkit-text-stroke-width|text-decoration-thickness:\s*initial|float:\s*none/;
  const pieces = Array.from(root.querySelectorAll<HTMLElement>('[style]')).filter(piece =>
    isComputed.test(piece.getAttribute('style')!),
  );
  const grounds = new Set(pieces.map(({ style }) => style.backgroundColor));
  // Text that has no element of its own in the page gets one, which can't have a colour of its own.
  const bare = pieces.find(({ style }) => style.getPropertyPriority('display'));
  const ground = (bare ?? pieces[0])?.style.backgroundColor;
  const isPages = grounds.size > 1 ? !!bare : !!ground && !isMarkers(ground);
  for (const { style } of pieces)
    if (isGrey(style.backgroundColor) || (isPages && style.backgroundColor === ground))
      style.backgroundColor = '';
}

/**
 * Letters are laid out by tables in cells that stand in the middle. Text there that names no side of its own has the
 * cell's; in a table only if the cell has that from a style.
 */
function alignParts(cell: HTMLElement): void {
  const { textAlign } = cell.style;
  for (const part of cell.querySelectorAll<HTMLElement>('td, th, p, h1, h2, h3, h4, h5, h6')) {
    const isOthers = part.closest('[align]:not(table), [style*="text-align"]') !== cell;
    if (isOthers || part.querySelector('table, [align], [style*="text-align"]')) continue;
    const isBeside = part.closest('table') === cell.closest('table');
    part.style.textAlign = textAlign || (isBeside && cell.getAttribute('align')) || '';
  }
  cell.style.textAlign = '';
}

/** What other programs write to say something else than they seem to. */
export function repairSourceQuirks(root: ParentNode): void {
  // An online editor wraps all that is copied in a "bold" element that isn't.
  for (const wrapper of root.querySelectorAll('b[style*="font-weight"], strong[style*="font-weight"]'))
    if (/^(?:normal|[1-4]00)$/.test(getStyleProperty(wrapper.getAttribute('style'), 'font-weight') ?? ''))
      replaceWithAll(wrapper, wrapper.childNodes);
  for (const element of root.querySelectorAll('[style*="display"], [style*="mso-hide"]')) {
    const style = element.getAttribute('style');
    if (getStyleProperty(style, 'display') === 'none' || getStyleProperty(style, 'mso-hide') === 'all')
      element.remove();
  }
  // Pages keep notes of their own under these names, as where in an assistant's answer a list began.
  for (const list of root.querySelectorAll('ol[data-start]')) list.removeAttribute('data-start');
  repairForeignMarkup(root);
  for (const phrase of root.querySelectorAll('span[data-type]')) phrase.removeAttribute('data-type');
  // Blogs colour words by marks without a ground.
  for (const mark of root.querySelectorAll('mark'))
    if (parseColour(mark.style.backgroundColor)?.a === 0) replaceElementTag(mark, 'span');
  removePageBackground(root);
  // Spreadsheets name a cell's side by an attribute. Where its lines have sides of their own, those count.
  for (const cell of root.querySelectorAll<HTMLElement>(':is(td, th):is([align], [style*="text-align"])'))
    if (cell.querySelector('table')) alignParts(cell);
    else if (!cell.querySelector('[align], [style*="text-align"]'))
      cell.style.textAlign ||= cell.getAttribute('align') ?? '';
  for (const element of root.querySelectorAll('[style]')) removeIdleDeclarations(element);
  for (const underline of root.querySelectorAll('a[href] u')) underline.replaceWith(...underline.childNodes);
  // An item holds lines of text: a heading would end its list, and leave an empty item behind.
  for (const heading of root.querySelectorAll('li :is(h1, h2, h3, h4, h5, h6)'))
    replaceElementTag(heading, 'p');
  for (const column of root.querySelectorAll<HTMLElement>('col[width]'))
    column.style.width ||= `${column.getAttribute('width')}px`;
  for (const part of root.querySelectorAll<HTMLElement>(':is(table, col, td, th, img)[style*="width"]')) {
    const [, width, unit] = /^([\d.]+)(pt|r?em)$/.exec(part.style.width) ?? [];
    if (width) part.style.width = `${Math.round(Number(width) * (unit === 'pt' ? 4 / 3 : 16))}px`;
  }
  // Notes count a picture's width in pixels: "100%" would be a hundred of them.
  for (const picture of root.querySelectorAll('img')) {
    if (!picture.style.width.endsWith('px')) picture.style.width = '';
    if (picture.getAttribute('width')?.endsWith('%')) picture.removeAttribute('width');
  }
  for (const end of root.querySelectorAll('br.Apple-interchange-newline, .TextRun:not(:empty) ~ .EOP'))
    end.remove();
}
