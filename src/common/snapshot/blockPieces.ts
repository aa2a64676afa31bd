/** Some of the lines, items or rows that `holder` has. */
export interface Part {
  holder: Element;
  from: number;
  to: number;
}

/** A block, or a part of one that is too tall for a picture: lists, code and tables can have thousands of lines. */
export interface BlockPiece {
  element: HTMLElement;
  part?: Part;
}

/** In the page's pixels. A picture of three times as many is still drawn in full. */
const tallest = 4000;

const heightOf = (element: Element): number => element.getBoundingClientRect().height;

/** Lies over the lines, as the columns of a table do. */
function isOverlay(element: Element): boolean {
  const { position, display } = getComputedStyle(element);
  return /absolute|fixed/.test(position) || display.startsWith('table-column');
}

const isLine = (node: Node) =>
  node instanceof Element ? !getComputedStyle(node).display.startsWith('inline') : !node.nodeValue?.trim();

/** The innermost element that has all of the block's height, if what it holds stands one below the other. */
function holderIn(block: Element): Element | undefined {
  for (let holder = block; ; ) {
    const height = heightOf(holder);
    const asTall = [...holder.children].filter(child => heightOf(child) > 0.9 * height && !isOverlay(child));
    if (asTall.length === 0) return [...holder.childNodes].every(isLine) ? holder : undefined;
    if (asTall.length > 1) return;
    [holder] = asTall;
  }
}

/** Cuts a tall block between lines, items or rows, and never through a cell that reaches over several rows. */
export function partsOf(block: Element): Part[] {
  const holder = heightOf(block) > tallest && holderIn(block);
  if (!holder) return [];
  const parts: Part[] = [];
  let part: Part = { holder, from: 0, to: 0 };
  let height = 0;
  let spannedTo = 0;
  for (const [index, line] of [...holder.children].entries()) {
    const added = heightOf(line);
    if (height + added > tallest && index >= spannedTo && part.to > part.from) {
      parts.push(part);
      part = { holder, from: index, to: index };
      height = 0;
    }
    part.to = index + 1;
    height += added;
    if (line instanceof HTMLTableRowElement)
      for (const cell of line.cells) spannedTo = Math.max(spannedTo, index + cell.rowSpan);
  }
  return [...parts, part];
}

const drawn = 'canvas, textarea';

const drawnIn = (root: Element) =>
  [...(root.matches(drawn) ? [root] : []), ...root.querySelectorAll(drawn)] as (
    | HTMLCanvasElement
    | HTMLTextAreaElement
  )[];

/** A copy of a canvas is empty, and one of a field has its first text: both are brought up to date. */
function copyWhole(node: Node): Node {
  const copy = node.cloneNode(true);
  if (!(node instanceof Element)) return copy;
  const live = drawnIn(node);
  for (const [index, made] of drawnIn(copy as Element).entries()) {
    const source = live[index];
    if (made instanceof HTMLTextAreaElement) made.value = (source as HTMLTextAreaElement).value;
    else if (made.width && made.height) made.getContext('2d')?.drawImage(source as HTMLCanvasElement, 0, 0);
  }
  return copy;
}

/** What stands above the lines comes with the first part only, and what stands below them with the last. */
export function copyPiece({ element, part }: BlockPiece): HTMLElement {
  if (!part) return copyWhole(element) as HTMLElement;
  const { holder, from, to } = part;
  const lines = [...holder.children];
  const { top, bottom } = holder.getBoundingClientRect();
  const isElsewhere = (node: Node) => {
    if (!(node instanceof Element)) return false;
    const place = node.getBoundingClientRect();
    return (from > 0 && place.bottom <= top) || (to < lines.length && place.top >= bottom);
  };
  const copy = (node: Node): Node => {
    if (!node.contains(holder)) return copyWhole(node);
    const made = node.cloneNode(false);
    const shown =
      node === holder ? lines.slice(from, to) : [...node.childNodes].filter(child => !isElsewhere(child));
    for (const child of shown) made.appendChild(copy(child));
    if (node === holder && made instanceof HTMLOListElement)
      made.start += lines.slice(0, from).filter(item => item.matches('li')).length;
    return made;
  };
  return copy(element) as HTMLElement;
}
