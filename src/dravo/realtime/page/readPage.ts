import { inertDocument } from '../../../common/dom/inertDocument';
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { inlineStyles } from '../../base/dom/layoutStyle';
import { isBlockNode, isBr, isElementNode, isTextNode, matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { format } from '../../base/editor/format';
import { asideTag } from '../../base/field/ChangeHistory';
import { tagFormats } from '../../base/normalize/partialNormalize';
import { declarationsOf, writeStyle } from '../../base/styles/styleText';
import type { SharedBlock, SharedUnit } from '../shared/SharedText';
import {
  type Block,
  columnsName,
  formatKinds,
  noPath,
  objectSelector,
  pack,
  plain,
  type Texts,
  type Unit,
} from '../units';

export interface PageBlock extends Block {
  element?: Node;
  shared?: SharedBlock;
}

export interface PageUnit extends Unit<PageBlock> {
  /** Where it begins in the page: at an offset within the node, or beside it. */
  node?: Node;
  offset: number | 'before' | 'after';
  /** None for what only this page has, as the cell that fills up a short row. */
  shared?: SharedUnit;
}

/** Children of the field that share no line with others. */
export interface Group {
  nodes: ChildNode[];
  units: PageUnit[];
}

export const commentProperty = '-vq-comment';

/** What the stored form may have another element for. */
export const shownObjects = 'img, object, embed, input, [data-hook="vq-resource"]';

export const keepsBlanks = /white-space:\s*(?:pre|break-spaces)|-vq-codeblock/;
const isTextStyle = (name: string) => inlineStyles.includes(name) || name.startsWith('--inversion-type-');
const holdsLines = (node: Node): boolean => isBlockNode(node) || [...node.childNodes].some(holdsLines);

const attributesOf = ({ attributes }: Element): Texts =>
  Object.fromEntries([...attributes].map(({ name, value }) => [name, value]));

function looksOf(block: Element): string {
  const columns = block.localName === 'table' ? [...block.querySelectorAll(':scope > colgroup > col')] : [];
  const looks = attributesOf(block);
  if (!looks.style) delete looks.style;
  if (columns.length) looks[columnsName] = columns.map(column => pack(attributesOf(column))).join('\n');
  return pack(looks);
}

/** Each property and each thread is a format of its own, so that two people's changes of one word both hold. */
function formatsWithin(element: Element, around: Texts): Texts {
  const formats = { ...around };
  const tag = element.localName;
  const others: [string, string][] = [];
  const declarations = declarationsOf(element.getAttribute('style') ?? '');
  for (const [name, value] of tag in tagFormats ? [tagFormats[tag], ...declarations] : declarations) {
    const outer = formats[formatKinds.style + name];
    const adds = name === 'text-decoration' && outer && value !== 'none' && !value.includes(outer);
    if (name === commentProperty) formats[formatKinds.comment + value] = 'true';
    else if (isTextStyle(name) && value)
      formats[formatKinds.style + name] = adds ? `${outer} ${value}` : value;
    else others.push([name, value]);
  }
  writeStyle(element, others);
  const isOnlyLooks = tag === 'span' || tag in tagFormats;
  if (isOnlyLooks && !element.attributes.length) return formats;
  let name = formatKinds.element + (isOnlyLooks ? 'span' : tag);
  while (name in formats) name += ' again';
  formats[name] = pack(attributesOf(element));
  return formats;
}

/** Where a letter or an object stops. */
export const behind = ({ kind, node, offset, value }: PageUnit): Pick<PageUnit, 'node' | 'offset'> => ({
  node,
  offset: kind === 'letter' ? Number(offset) + value.length : 'after',
});

/** Turns content in its stored form into units. */
class UnitReader {
  units: PageUnit[] = [];
  /** A blank that came now would take no room. */
  private collapses = true;
  /** The last unit stands for a line break of the markup, which takes no room at a line's end. */
  private endsInLayout = false;

  constructor(private readonly originals: Map<Node, Node>) {}

  read(node: Node, path: readonly PageBlock[], formats: Texts, keeps: boolean): void {
    if (isTextNode(node)) this.readText(node, pack(formats), keeps);
    if (!isElementNode(node) || matches(node, 'colgroup, col')) return;
    const original = this.originals.get(node);
    if (isBr(node)) this.endLine(path, { node: original, offset: 'before' });
    else if (node.matches(objectSelector))
      this.add({
        kind: 'object',
        value: node.outerHTML,
        formats: pack(formats),
        path: noPath,
        node: original,
        offset: 'before',
      });
    else {
      const keepsWithin = keeps || keepsBlanks.test(node.getAttribute('style') ?? '');
      if (holdsLines(node)) this.readBlock(node, path, keepsWithin);
      else {
        const within = formatsWithin(node, formats);
        for (const child of node.childNodes) this.read(child, path, within, keepsWithin);
      }
    }
  }

  private readBlock(block: HTMLElement, around: readonly PageBlock[], keeps: boolean): void {
    this.endOpenLine(around);
    const element = this.originals.get(block);
    const path = [...around, { tag: block.localName, looks: looksOf(block), element }];
    const { length } = this.units;
    for (const child of block.childNodes) this.read(child, path, {}, keeps);
    this.endOpenLine(path);
    if (this.units.length === length) this.endLine(path, { node: element, offset: 0 });
  }

  private readText(text: Text, formats: string, keeps: boolean): void {
    const node = this.originals.get(text);
    let offset = 0;
    for (const letter of text.data) {
      const isBlank = !keeps && ' \t\r\n'.includes(letter);
      if (letter !== zeroWidthSpace && !(isBlank && this.collapses)) {
        this.add({ kind: 'letter', value: isBlank ? ' ' : letter, formats, path: noPath, node, offset });
        this.collapses = isBlank;
        this.endsInLayout = isBlank && letter !== ' ';
      }
      offset += letter.length;
    }
  }

  private add(unit: PageUnit): void {
    this.units.push(unit);
    this.collapses = unit.kind === 'end';
    this.endsInLayout = false;
  }

  private endLine(path: readonly PageBlock[], place: Pick<PageUnit, 'node' | 'offset'>): void {
    this.add({ kind: 'end', value: '', formats: plain, path, ...place });
  }

  endOpenLine(path: readonly PageBlock[]): void {
    if (this.endsInLayout) this.units.pop();
    this.endsInLayout = false;
    const last = this.units.at(-1);
    if (last && last.kind !== 'end') this.endLine(path, behind(last));
  }
}

function groupsOf(nodes: readonly ChildNode[]): ChildNode[][] {
  const groups: ChildNode[][] = [];
  nodes.forEach((node, i) => {
    if (i && !isBlockNode(node) && !isBlockNode(nodes[i - 1])) groups[groups.length - 1].push(node);
    else groups.push([node]);
  });
  return groups;
}

const isOfNote = (node: Node) => isElementNode(node) && node.localName !== asideTag;

function copyOf(node: Node, originals: Map<Node, Node>): Node {
  const copy = inertDocument.importNode(node, false);
  originals.set(copy, node);
  for (let child = node.firstChild; child; child = child.nextSibling)
    if (child.nodeName !== 'VQ-ADORNMENTS' && child.nodeType !== Node.COMMENT_NODE)
      copy.appendChild(copyOf(child, originals));
  return copy;
}

/** The newer editor's code is stored as one text, in which a caret would find no line. */
function keepCodeLines(copy: HTMLElement): void {
  for (const block of copy.querySelectorAll<HTMLElement>('.vq-code[data-stored-style]')) {
    block.setAttribute('style', block.dataset.storedStyle!);
    block.removeAttribute('class');
  }
}

/**
 * Reads children of the field as a save would write them, so that none of the editor's own marks and
 * helpers is ever shared. Each unit knows where it stands in the page.
 */
export function readPage(editor: Editor, nodes: readonly ChildNode[]): Group[] {
  const originals = new Map<Node, Node>();
  const copy = inertDocument.createElement('div');
  const groups = groupsOf(nodes);
  for (const group of groups)
    copy.append(
      ...group.map(node => (isTextNode(node) || isOfNote(node) ? copyOf(node, originals) : '')),
      inertDocument.createComment(''),
    );
  keepCodeLines(copy);
  const shown = [...copy.querySelectorAll(shownObjects)];
  editor.plugins.cleanContents(copy, format.VQML);
  const replaced = shown.filter(object => !copy.contains(object));
  const stored = [...copy.querySelectorAll(objectSelector)].filter(object => !originals.has(object));
  if (stored.length === replaced.length)
    for (const [i, object] of stored.entries()) originals.set(object, originals.get(replaced[i])!);

  let at = copy.firstChild;
  return groups.map(group => {
    const reader = new UnitReader(originals);
    for (; at && at.nodeType !== Node.COMMENT_NODE; at = at.nextSibling) reader.read(at, noPath, {}, false);
    at = at?.nextSibling ?? null;
    reader.endOpenLine(noPath);
    return { nodes: group, units: reader.units };
  });
}
