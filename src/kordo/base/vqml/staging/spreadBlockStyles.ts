import { inertDocument } from '../../../../common/dom/inertDocument';
import { shadeOf } from '../../looks/colourConversion';
import { getStyleProperty, removeStyleProperty, setStyleProperty, styleValue } from '../styles';
import { isBlock } from './layoutSpace';

/** What the elements around a line say of it. */
interface Looks {
  /** Declarations that a line without one of its own takes over. */
  declared: Readonly<Record<string, string>>;
  /** In pixels, from the left. */
  indent: number;
}

const nothing: Looks = { declared: {}, indent: 0 };
const inherited = ['text-align', 'line-height', 'background-color', 'color', 'font-size'];
/** A list or an item keeps the rest. */
const ofText = ['text-align', 'line-height', 'font-size'];
const sides = ['margin-left', 'padding-left'];

/** What `center` and `align` do: they place tables, but align no text in them. */
const places = (align: string | null | undefined) => !!align?.startsWith('-webkit-');

const styleOf = (element: Element) => element.getAttribute('style');
const saysSomething = ({ declared, indent }: Looks) => indent !== 0 || Object.keys(declared).length > 0;

function setStyle(element: Element, style: string): void {
  if (style) element.setAttribute('style', style);
  else element.removeAttribute('style');
}

function pixelsOf(style: string | null, property: string): number {
  const value = styleValue(style, property) ?? '';
  const size = Number.parseFloat(value) || 0;
  return value.endsWith('em') ? 16 * size : value.endsWith('%') ? 0 : size;
}

const isIndentedByName = ({ localName }: Element, style: string | null) =>
  (localName === 'blockquote' || localName === 'dd') && !styleValue(style, 'margin-left');

/** How far an element moves its lines in. */
const indentOf = (element: Element, style: string | null) =>
  sides.reduce((sum, side) => sum + pixelsOf(style, side), isIndentedByName(element, style) ? 40 : 0);

/** The style with `font` written as its parts: the lines take over some of them, and only those go from here. */
const openFont = (style: string) =>
  getStyleProperty(style, 'font')
    ? ['font-style', 'font-weight', 'font-size', 'font-family'].reduce(
        (rest, name) => setStyleProperty(rest, name, styleValue(style, name)),
        removeStyleProperty(style, 'font'),
      )
    : style;

/** What a style says where `declared` is said around it. A tint lets a dark ground show, for which the letters were chosen. */
function ownValue(style: string | null, name: string, declared: Looks['declared']): string | null {
  const value = styleValue(style, name);
  const isTint = name === 'background-color' && shadeOf(declared[name]) === 'dark' && !shadeOf(value);
  return value === 'inherit' || isTint ? null : value;
}

/** What an element says of the lines in it, and the lines then say themselves. */
function handDown(element: Element, around: Looks, names = inherited): Looks {
  const style = styleOf(element);
  if (!style && names !== inherited) return around;
  const declared = { ...around.declared };
  let { indent } = around;
  if (element.localName === 'center') declared['text-align'] = '-webkit-center';
  if (style) {
    for (const name of names) {
      const value = ownValue(style, name, declared);
      if (value) declared[name] = value;
    }
  }
  let moved = names;
  if (names === inherited) {
    indent += indentOf(element, style);
    moved = [...names, ...sides];
  }
  if (names.includes('background-color')) moved = [...moved, 'background'];
  const kept = style && moved.reduce(removeStyleProperty, openFont(style));
  if (kept !== style) setStyle(element, kept ?? '');
  return { declared, indent };
}

function takeOver(line: Element, { declared, indent }: Looks): void {
  let style = styleOf(line) ?? '';
  // Headings have a size of their own.
  for (const name in declared)
    if (!ownValue(style, name, declared) && !(name === 'font-size' && isHeading(line)))
      style = setStyleProperty(style, name, declared[name].replace('-webkit-', ''));
  if (indent || isIndentedByName(line, style))
    style = setStyleProperty(
      removeStyleProperty(style, 'padding-left'),
      'margin-left',
      `${indentOf(line, style) + indent}px`,
    );
  setStyle(line, style);
}

const isHeading = ({ localName }: Element) => /^h\d$/.test(localName);

function holdsBlocks(node: Node): boolean {
  let child = (node as Element).firstElementChild;
  while (child && !isBlock(child) && !holdsBlocks(child)) child = child.nextElementSibling;
  return !!child;
}

/** Text that stands in an item, in a cell or beside blocks has no element of its own that could say anything. */
function wrapLooseText(parent: Element): void {
  let line: Element | null = null;
  for (const node of Array.from(parent.childNodes)) {
    if (isBlock(node) || holdsBlocks(node)) line = null;
    else if (line) line.append(node);
    else if (node.nodeType === Node.ELEMENT_NODE || /[^ \t\r\n\f]/.test(node.nodeValue!)) {
      line = inertDocument.createElement('div');
      node.replaceWith(line);
      line.append(node);
    }
  }
}

/** The size that the element names, unless that depends on the size around it. */
const ownSize = (element: Element) => /.*p[tx]$/.exec(styleValue(styleOf(element), 'font-size') ?? '')?.[0];

/**
 * The size of a font around lines is that of their text, and comes before one that is named further out, unless it
 * depends on that.
 */
const namesSize = (element: Element) =>
  element.hasAttribute('size') ||
  /(?:p[tx]|small|medium|large)$/.test(styleValue(styleOf(element), 'font-size') ?? '');

const withoutSize = ({ declared: { 'font-size': _, ...declared }, indent }: Looks): Looks => ({
  declared,
  indent,
});

function spreadInTable(table: HTMLTableElement, outer: Looks): void {
  // A smart table keeps its alignment itself.
  const isSmart = /smarttable/.test(styleOf(table) ?? '');
  const { declared } = isSmart ? outer : handDown(table, outer, ['text-align']);
  const { 'background-color': ground, 'font-size': size, color, ...others } = declared;
  if (ground && !ownValue(styleOf(table), 'background-color', declared)) {
    const style = setStyleProperty(styleOf(table), 'background-color', ground);
    // Also for what is written into new cells.
    setStyle(table, setStyleProperty(style, 'color', styleValue(style, 'color') ?? color));
  }
  // Rows have colours in a note, the head in which they stand has none.
  for (const section of table.querySelectorAll<HTMLTableSectionElement>(
    ':scope > :is(thead, tbody, tfoot)[style]',
  )) {
    const colours = handDown(section, nothing, ['background-color', 'color']);
    for (const row of section.rows) takeOver(row, colours);
  }
  for (const row of table.rows) {
    // The table and its head keep a size of their own; that of a row goes to its cells.
    const isSized = [table, row.parentElement!].some(ownSize);
    const nearest = ownSize(row) ?? (isSized ? undefined : size);
    const isColoured = [table, row].some(element => styleValue(styleOf(element), 'color'));
    const text = { ...others };
    if (color && !isColoured) text.color = color;
    if (nearest) text['font-size'] = nearest;
    for (const cell of row.cells) {
      // The cell and the row keep their own alignment, for all lines in them.
      const { 'text-align': align, ...looks } = text;
      const isAligned = [cell, row].some(element => styleValue(styleOf(element), 'text-align'));
      const around = { declared: align && !places(align) && !isAligned ? text : looks, indent: 0 };
      const names = ['line-height', 'color', 'font-size'];
      if (places(styleValue(styleOf(cell), 'text-align'))) names.push('text-align');
      spread(cell, handDown(cell, around, names));
    }
  }
}

function spread(parent: Element, looks: Looks): void {
  if (saysSomething(looks)) wrapLooseText(parent);
  for (let element = parent.firstElementChild; element; element = element.nextElementSibling) {
    const { localName } = element;
    const style = styleOf(element) ?? '';
    if (localName === 'hr' || localName === 'vq-media') continue;
    if (!isBlock(element)) {
      // A font, say, around several lines.
      if (holdsBlocks(element)) spread(element, namesSize(element) ? withoutSize(looks) : looks);
    } else if (localName === 'table') spreadInTable(element as HTMLTableElement, looks);
    else if (localName === 'ul' || localName === 'ol') {
      const { declared, indent } = handDown(element, looks, ofText);
      // The whole list is indented, its bullets too.
      if (indent)
        setStyle(
          element,
          setStyleProperty(style, 'margin-left', `${pixelsOf(style, 'margin-left') + indent}px`),
        );
      spread(element, { declared, indent: 0 });
    } else if (localName === 'li') spread(element, handDown(element, looks, ofText));
    else if (/-vq-(?:callout|blockquote)\b/.test(style)) {
      // A box holds lines.
      if (!holdsBlocks(element)) wrapLooseText(element);
      spread(element, looks);
    } else if (/-vq-(?!paragraph|summary)/.test(style)) continue;
    else if (!isHeading(element) && holdsBlocks(element)) spread(element, handDown(element, looks));
    else if (saysSomething(looks) || isIndentedByName(element, style)) takeOver(element, looks);
  }
}

/**
 * Other editors align, indent and colour several lines by an element around them. Here each line says so itself:
 * the elements around it are left out when a note is read.
 */
export const spreadBlockStyles = (container: Element): void => spread(container, nothing);
