/**
 * What a person sees of a stored note, or would miss: its text, line by line, with the looks that a bare browser
 * gives each piece, and all objects. Two notes that show the same can be written in quite different markup.
 */

const blockDisplay = /^(?:block|list-item|table|flow-root)/;
const objects = 'vq-media, vq-todo, vq-crypt, hr';
/** Named by what the newer editor says of a piece of text, or of a box of lines. */
const chipDeclarations = /--vq-(?:timestamp|type|name|uuid|title|color|capsuletext|memberCapsule)\s*:[^;]*/g;
const boxNames = /--?vq-(?:codeblock|callout|blockquote)\b/;

const parse = (markup: string): Element => {
  const xml = `<vq-note xmlns="http://www.w3.org/1999/xhtml">${markup.replaceAll('&nbsp;', '&#160;')}</vq-note>`;
  const parsed = new DOMParser().parseFromString(xml, 'application/xhtml+xml').documentElement;
  if (parsed.localName !== 'vq-note') throw new Error(`not well-formed: ${markup}`);
  return parsed;
};

/** The element and those around it, up to the root. */
function ancestors(from: Element | null, root: Element): Element[] {
  const found: Element[] = [];
  for (let at = from; at && at !== root; at = at.parentElement) found.push(at);
  return found;
}

const isCode = (element: Element) => /--?vq-codeblock/.test(element.getAttribute('style') ?? '');

const isClear = (colour: string) => colour === 'rgba(0, 0, 0, 0)';

function looksOf(element: Element, root: Element): string[] {
  const around = ancestors(element, root);
  const own = getComputedStyle(element);
  const styles = around.map(each => getComputedStyle(each));
  // Code has the looks of its box, whatever that may be.
  if (around.some(isCode)) return ['code'];
  const inline = styles.slice(
    0,
    styles.findIndex(({ display }) => !/^inline/.test(display)),
  );
  const looks: string[] = [];
  const say = (name: string, value: unknown) =>
    value && looks.push(value === true ? name : `${name} ${value}`);
  say('bold', Number(own.fontWeight) >= 600);
  say('italic', own.fontStyle !== 'normal');
  const lines = inline.flatMap(style => style.textDecorationLine.split(' ')).filter(each => each !== 'none');
  // Every reader underlines links as it likes.
  const link = element.closest('a[href]')?.getAttribute('href');
  say(
    'lines',
    [...new Set(lines)]
      .filter(each => !link || each !== 'underline')
      .sort()
      .join('+'),
  );
  const script = inline.find(({ verticalAlign }) => /^su/.test(verticalAlign))?.verticalAlign;
  say('script', script);
  if (!script) say('size', Math.round(Number.parseFloat(own.fontSize)));
  say('colour', own.color);
  say('family', own.fontFamily);
  say('link', link);
  say('ground', styles.find(({ backgroundColor }) => !isClear(backgroundColor))?.backgroundColor);
  const chips = around.flatMap(each => each.getAttribute('style')?.match(chipDeclarations) ?? []);
  say(
    'chip',
    chips
      .map(each => each.replace(/\s/g, ''))
      .sort()
      .join(),
  );
  return looks;
}

/** Where a line stands: lists, table, alignment and indentation. */
function placeOf(block: Element, root: Element): string[] {
  const around = ancestors(block, root);
  const place: string[] = [];
  for (const element of around) {
    const style = getComputedStyle(element);
    if (element.matches('h1, h2, h3, h4, h5, h6')) place.push(element.localName);
    if (element.matches('ul, ol')) place.push(`${element.localName} ${style.listStyleType}`);
    const box = element.getAttribute('style')?.match(boxNames)?.[0].replace(/^-+/, '');
    if (box) place.push(box);
    if (element.matches('td, th')) {
      const cell = element as HTMLTableCellElement;
      place.push(
        `cell ${(cell.parentElement as HTMLTableRowElement).rowIndex}/${cell.cellIndex} ${style.verticalAlign}`,
      );
    }
  }
  const { textAlign } = getComputedStyle(block);
  if (/center|right/.test(textAlign)) place.push(textAlign.replace(/^-webkit-/, ''));
  const holder = around.find(element => element.matches('td, th')) ?? root;
  const left = (element: Element) => {
    const { paddingLeft, borderLeftWidth } = getComputedStyle(element);
    return (
      element.getBoundingClientRect().left +
      Number.parseFloat(paddingLeft) +
      Number.parseFloat(borderLeftWidth)
    );
  };
  // Borders differ by a hairline.
  const indent = 5 * Math.round((left(block) - left(holder)) / 5);
  if (indent && !around.some(isCode)) place.push(`indented ${indent}`);
  return place;
}

interface Piece {
  text: string;
  /** None for an object. */
  looks: string[];
}

export interface ShownLine {
  /** What it stands in, from the inside. */
  place: string[];
  pieces: Piece[];
}

const isObject = ({ looks }: Piece) => !looks.length;

/** A line in one text, in which pieces with the same looks are one. */
export function lineAsText({ place, pieces }: ShownLine): string {
  const merged: Piece[] = [];
  for (const piece of pieces) {
    const last = merged.at(-1);
    // A blank has no looks of its own.
    const continues = last && !isObject(last) && (`${last.looks}` === `${piece.looks}` || !piece.text.trim());
    if (continues) last.text += piece.text;
    else merged.push({ ...piece });
  }
  const texts = merged.map(({ text, looks }) => `${text.replace(/\s+/g, ' ').trim()} {${looks.join(', ')}}`);
  return `[${place.join(' < ')}] ${texts.join(' ')}`;
}

/** The lines of a note, and what it hides. */
export function shownLines(markup: string): { lines: ShownLine[]; hidden: string[] } {
  const page = document.createElement('div');
  const root = document.importNode(parse(markup), true) as HTMLElement;
  root.style.cssText = 'all: initial; display: block; width: 800px; position: absolute; top: 0;';
  // The styles of the page that runs the test end here.
  page.attachShadow({ mode: 'open' }).append(root);
  document.body.append(page);
  const lines: ShownLine[] = [];
  const hidden: string[] = [];
  let pieces: Piece[] = [];
  let block: Element = root;
  const endLine = () => {
    const text = pieces.map(piece => piece.text).join('');
    // Empty lines come and go at the edges of what holds no caret.
    if (text.trim()) lines.push({ place: placeOf(block, root), pieces });
    pieces = [];
  };
  const visit = (parent: Element, holder: Element) => {
    for (const child of parent.childNodes) {
      if (child instanceof Text) {
        if (!child.data) continue;
        const isInCode = ancestors(parent, root).some(isCode);
        for (const [at, text] of (isInCode ? child.data.split('\n') : [child.data]).entries()) {
          if (at) endLine();
          if (!pieces.length) block = holder;
          pieces.push({ text, looks: looksOf(parent, root) });
        }
        continue;
      }
      if (!(child instanceof HTMLElement)) continue;
      if (child.localName === 'br') endLine();
      else if (child.style.display === 'none') hidden.push(child.textContent);
      else if (child.matches(objects)) {
        if (child.localName === 'hr') endLine();
        if (!pieces.length) block = holder;
        const what = ['hash', 'type', 'checked', 'width', 'alt', 'hint']
          .map(name => child.getAttribute(name)?.replace(/px$/, ''))
          .concat(child.getAttribute('style')?.match(/vq-marks:[^;]*/)?.[0])
          .filter(Boolean);
        pieces.push({
          text: `<${[child.localName, ...what, child.textContent].join(' ').trim()}>`,
          looks: [],
        });
        if (child.localName === 'hr') endLine();
      } else if (blockDisplay.test(getComputedStyle(child).display)) {
        endLine();
        visit(child, child);
        endLine();
      } else visit(child, holder);
    }
  };
  visit(root, root);
  endLine();
  page.remove();
  return { lines, hidden };
}

export function whatShows(markup: string): string[] {
  const { lines, hidden } = shownLines(markup);
  return [...lines.map(lineAsText), ...hidden.map(text => `hidden: ${text}`)];
}
