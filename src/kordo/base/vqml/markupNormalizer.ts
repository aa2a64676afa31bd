import { Fragment, Mark, type Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import { markupStructureSchema, type StructureSpec } from './htmlStructureSchema';
import { getStyleProperty, removeStyleProperty, setStyleProperty, styleDeclarations } from './styles';
import { VqmlSerializer } from './vqmlSerializer';

const { div, span, a, vqtext, foreigncontent } = markupStructureSchema.nodes;

const specOf = (node: Node) => node.type.spec as StructureSpec;
const isInline = (node: Node) => !!specOf(node).defaultsToInline;
const isList = ({ type: { name } }: Node) => name === 'ul' || name === 'ol';
/** What is a block of its own wherever it stands. In copied text a picture stands for what is encrypted. */
const isMedia = ({ type: { name }, attrs }: Node) =>
  name === 'vqmedia' ||
  (name === 'img' && !/\bvq-crypt\b/.test(attrs.other?.class)) ||
  name === 'image' ||
  name === 'foreigncontent';
const isCode = (node: Node) => !!node.attrs.style?.includes('-vq-codeblock:');
const styleOf = (node: Node): string | null => node.attrs.style ?? null;
const withAttrs = (node: Node, attrs: object) =>
  node.type.create({ ...node.attrs, ...attrs }, node.content, node.marks);

/** The same node when nothing in it changed, so that regular markup costs a walk and no copies. */
function withChildren(node: Node, children: readonly Node[]): Node {
  const { content } = node.content;
  if (children.length === content.length && children.every((child, i) => child === content[i])) return node;
  return node.copy(Fragment.fromArray(children as Node[]));
}

/** Puts what `change` answers for each child in its place. */
const mapChildren = (node: Node, change: (child: Node) => Node | readonly Node[]): Node =>
  node.childCount ? withChildren(node, node.content.content.flatMap(change)) : node;

const triggers: Record<string, readonly string[]> = {
  position: ['absolute', 'fixed', 'sticky'],
  float: ['left', 'right'],
};
const layoutProperties =
  /^(?:box-shadow|align-(?:content|items|self)|flex(?:-(?:basis|direction|flow|grow|shrink|wrap))?|justify-content|order|place-content|(?:column-|row-)?gap|grid(?:-(?:area|auto-(?:columns|flow|rows)|(?:column|row)(?:-(?:end|start))?|template(?:-(?:areas|columns|rows))?))?)$/i;

function placesItself(style: string | null): boolean {
  return (
    !!style &&
    styleDeclarations(style).some(({ name, value }) => {
      const bare = value.replace(/\s+!important\s*$/i, '').trim();
      return layoutProperties.test(name) ? bare !== '' : triggers[name.toLowerCase()]?.includes(bare);
    })
  );
}

/** What is inside an element, as far as it decides whether the editor can represent it. */
function survey(node: Node, checkStyles: boolean): { table: boolean; foreign: boolean } {
  const found = { table: false, foreign: false };
  for (const child of node.content.content) {
    if (child.isText) continue;
    const inner = survey(child, checkStyles);
    const { name } = child.type;
    found.table ||= inner.table || name === 'table';
    found.foreign ||=
      inner.foreign ||
      (inner.table && (name === 'table' || name === 'li' || isList(child))) ||
      (checkStyles && placesItself(styleOf(child)));
  }
  return found;
}

/** Sets top-level blocks aside whole that the editor can't represent, or all of them. */
function wrapForeign(doc: Node, forceForeign: boolean, checkStyles: boolean): Node {
  return mapChildren(doc, node => {
    if (!forceForeign && !survey(node, checkStyles).foreign) return node;
    const dom = VqmlSerializer.fromSchema(markupStructureSchema).serializeNode(node);
    const holder = dom.ownerDocument.createElement('div');
    holder.append(dom);
    // What was set aside before is part of it.
    for (const aside of holder.querySelectorAll('foreign-content'))
      aside.outerHTML = aside.getAttribute('vqml') ?? '';
    return foreigncontent.create({ vqml: holder.innerHTML });
  });
}

/** Elements become what their style shows them as: a block or a piece of a line. */
function reconcileDisplay(node: Node): Node {
  return mapChildren(node, original => {
    const child = reconcileDisplay(original);
    const style = styleOf(child);
    if (!style) return child;
    const display = getStyleProperty(style, 'display');
    const rest = () => removeStyleProperty(style, 'display') || null;
    if (isInline(child)) {
      // A hidden piece and a box that sits in a line don't end the line.
      if (display && !/^(?:inline|none|contents|ruby)/i.test(display)) {
        const inner = child.type.name === 'vqmedia' ? child : withAttrs(child, { style: null });
        return div.create({ style: rest() }, inner);
      }
      const float = child.type === span && getStyleProperty(style, 'float');
      return float && float !== 'none' ? div.create(child.attrs, child.content, child.marks) : child;
    }
    // A table or list is one whatever its style says, and so is each of its parts.
    if (display !== 'inline' || /^(?:t|col|caption|[uo]l$|li$)/.test(child.type.name)) return child;
    return span.create({ style: rest(), other: child.attrs.other }, child.content, child.marks);
  });
}

/** They are empty, but mean something: markers of a selection, and the box of an item. */
const markers: Record<string, RegExp> = {
  span: /-vq-(?:sel-|type|memberCapsule)/,
  li: /--vq-checked:/,
};

/** Holds nothing that shows: white space beside a block doesn't. */
function isEmptyPiece(node: Node): boolean {
  if (node.isText) return !/[^ \t\r\n\f]/.test(node.text!);
  const isMarker = markers[node.type.name]?.test(styleOf(node) ?? '');
  return !node.isLeaf && !isMarker && node.content.content.every(isEmptyPiece);
}

const isLayoutSpace = (node: Node) => isEmptyPiece(node) && /[\r\n]/.test(node.textContent);

function removeEmptyNodes(node: Node): Node {
  return mapChildren(node, child => {
    if (child.isText) return child.text === '\ufffc' || child.text === '\u200b' ? [] : child;
    const { name } = child.type;
    if (!child.childCount && (name === 'b' || (name === 'div' && !child.attrs.style))) return [];
    if (isCode(child)) return child;
    if (!isInline(child) && isLayoutSpace(child))
      return /^(?:li|t[dhr]|table|tbody)$/.test(name) ? child.copy(Fragment.empty) : [];
    return removeEmptyNodes(child);
  });
}

/** Where blocks and pieces of lines are mixed, each run of pieces gets a block of its own. */
function wrapInlineRuns(node: Node, wraps: (run: readonly Node[]) => boolean = () => true): Node {
  const children = node.content.content;
  const inner = (child: Node) => wrapInlineRuns(child);
  if (!children.some(isInline) || children.every(isInline)) return mapChildren(node, inner);
  const result: Node[] = [];
  let run: Node[] = [];
  const endRun = () => {
    const shows = !run.every(isEmptyPiece) || !run.some(isLayoutSpace);
    if (shows) for (const part of wraps(run) ? [div.create(null, run)] : run.map(inner)) result.push(part);
    run = [];
  };
  for (const child of children) {
    if (isInline(child)) run.push(child);
    else {
      if (run.length) endRun();
      result.push(inner(child));
    }
  }
  if (run.length) endRun();
  return withChildren(node, result);
}

const isBreak = (node: Node) => node.type.name === 'br';

/** What stands beside the blocks of a note may be a block to the editor; a line break there is an empty line. */
const wrapTopLevelLines = (doc: Node): Node => wrapInlineRuns(doc, run => run.some(isBreak));

/** Blocks of text that can stand once for each of their lines; others hold their lines. */
const repeatable = new Set(['div', 'p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'address', 'center', 'dd', 'dt']);

function repeats(block: Node): boolean {
  return repeatable.has(block.type.name) && !/--vq-(?!paragraph|summary)/.test(styleOf(block) ?? '');
}

/** The lines of a block's content. A break that nothing follows stays where it is. */
function linesOf(children: readonly Node[], last: boolean, inCode: boolean): Node[][] {
  const lines: Node[][] = [[]];
  children.forEach((child, i) => {
    const atEnd = last && i === children.length - 1;
    const line = lines[lines.length - 1];
    if (isBreak(child)) {
      if (inCode) line.push(vqtext.create(null, markupStructureSchema.text('\n')));
      else if (atEnd) line.push(child);
      else lines.push([]);
    } else if (!isInline(child)) for (const block of breakLines(child, inCode)) line.push(block);
    else {
      const [first, ...more] = child.childCount ? linesOf(child.content.content, atEnd, inCode) : [];
      if (!more.length) line.push(first ? withChildren(child, first) : child);
      else {
        line.push(child.copy(Fragment.fromArray(first)));
        for (const part of more) lines.push([child.copy(Fragment.fromArray(part))]);
      }
    }
  });
  return lines;
}

function breakLines(block: Node, inCode = false): readonly Node[] {
  const code = inCode || isCode(block);
  const broken = linesOf(block.content.content, true, code);
  if (broken.length === 1) return [withChildren(block, broken[0])];
  // An empty line between two breaks may have white space in it.
  const lines = broken.map(line => (line.every(isEmptyPiece) ? [] : line));
  if (!repeats(block))
    return [
      withChildren(
        block,
        lines.map(line => div.create(null, line)),
      ),
    ];
  return lines.map((line, i) => {
    const part = block.copy(Fragment.fromArray(line));
    // The heading's stored properties, its id among them, are those of the first line.
    return i && part.attrs.style?.includes('other-props')
      ? withAttrs(part, { style: removeStyleProperty(part.attrs.style, 'other-props') || null })
      : part;
  });
}

/** Line breaks become the ends of blocks. */
const replaceBrElements = (doc: Node): Node => breakLines(doc)[0];

function isPlain({ attrs, marks, type }: Node): boolean {
  return (
    (type.name === 'div' || type.name === 'p' || type.name === 'span') &&
    !attrs.style &&
    !attrs.other &&
    !marks.length
  );
}

/** Wrappers that say nothing go, except those that hold a line of text. */
function unwrapPlainWrappers(node: Node): Node {
  return mapChildren(node, child => {
    if (child.isText) return child;
    const inner = unwrapPlainWrappers(child);
    if (!isPlain(child)) return inner;
    if (isInline(child)) return inner.content.content;
    return child.childCount && !isInline(child.firstChild!) ? inner.content.content : inner;
  });
}

const isHeading = ({ type }: Node) => /^h\d$/.test(type.name);

const hasWords = ({ textContent }: Node) => /\S/.test(textContent);

/** A link or a format around lines stands within each of them that has words: a picture leaves it. */
function withinLines(piece: Node): readonly Node[] {
  if (!isInline(piece) || !hasWords(piece)) return [piece];
  const parts = piece.content.content.flatMap(withinLines);
  if (parts.every(isInline) || !parts.every(part => isInline(part) || repeats(part))) return [piece];
  return parts.map(part => {
    if (!hasWords(part)) return part;
    return isInline(part)
      ? piece.copy(Fragment.from(part))
      : part.copy(Fragment.from(piece.copy(part.content)));
  });
}

/** A heading holds text alone: each of the lines that a page has put into it is one. */
function headingsOf(heading: Node, block = heading): readonly Node[] {
  const pieces = block.content.content.flatMap(withinLines);
  if (pieces.every(isInline)) return [withChildren(heading, pieces)];
  return wrapInlineRuns(withChildren(block, pieces)).content.content.flatMap(line =>
    repeats(line) && !isHeading(line) ? headingsOf(heading, line) : line,
  );
}

const partHeadings = (node: Node): Node =>
  mapChildren(node, child => {
    if (isHeading(child)) return headingsOf(child);
    // From there a heading would go, and take its place along.
    return /^(?:li|t[dh]|blockquote)$/.test(child.type.name) ? child : partHeadings(child);
  });

const appendDeclaration = (style: string | null, declaration: string) =>
  `${style ?? ''}${style && !style.trimEnd().endsWith(';') ? ';' : ''}${declaration}`;

/** Blocks that no item holds: they leave it, and take a box in them along. */
const leavesItem = (node: Node) =>
  /^(?:h[\dr]|table|foreigncontent)$/.test(node.type.name) ||
  /-vq-(?:codeblock|callout|blockquote)\b/.test(styleOf(node) ?? '');

/** Takes the check box out that an item starts with; answers the item without it and the box's state. */
function takeCheckBox(node: Node): [Node, string] | null {
  const children = node.content.content;
  const start = children.findIndex(child => !leavesItem(child));
  if (start < 0) return null;
  const first = children[start];
  const rest = children.slice(start + 1);
  const before = children.slice(0, start);
  if (first.type.name === 'vqtodo')
    return [withChildren(node, [...before, ...rest]), first.attrs.checked ?? 'false'];
  const inner = takeCheckBox(first);
  return inner && [withChildren(node, [...before, inner[0], ...rest]), inner[1]];
}

const isCheckList = ({ type, attrs }: Node) => type.name === 'ul' && attrs.style?.includes('--vq-todo: 1');

/**
 * Lists whose items start with a check box become check lists. So does one that holds nothing but check
 * lists: an item that is taken out of them keeps its box.
 */
function convertTodoItems(node: Node): Node {
  return mapChildren(node, original => {
    const list = convertTodoItems(original);
    if (list.type.name !== 'ul') return list;
    const items = mapChildren(list, item => {
      const hasBox = styleOf(item)?.includes('--vq-checked:');
      const taken = item.type.name === 'li' && !hasBox && takeCheckBox(item);
      if (!taken) return item;
      const [rest, checked] = taken;
      return withAttrs(rest, { style: appendDeclaration(styleOf(rest), `--vq-checked:${checked}`) });
    });
    const holdsOnlyCheckLists = list.childCount > 0 && list.children.every(isCheckList);
    if ((items === list && !holdsOnlyCheckLists) || isCheckList(list)) return items;
    return withAttrs(items, { style: appendDeclaration(styleOf(list), '--vq-todo: 1') });
  });
}

/** The number that a list goes on with after some of its children. */
function startAfter(list: Node, before: readonly Node[]): object {
  if (list.type.name !== 'ol') return {};
  const start = Number.parseInt(list.attrs.start, 10);
  const next =
    (Number.isNaN(start) ? 1 : start) + before.filter(({ type: { name } }) => name === 'li').length;
  return next === 1 ? {} : { start: String(next) };
}

/**
 * Images and files are blocks: they leave the elements around them, up to the cell or the document,
 * and those are split there. A link that held nothing else stays behind as its address.
 */
function liftMedia(root: Node): Node {
  const lifted = new Set<Node>();
  const lift = (node: Node): readonly Node[] => {
    if (isMedia(node)) {
      // A phrase element around it would stay around the block.
      const block = node.mark(Mark.none);
      lifted.add(block);
      return [block];
    }
    if (!node.childCount || node.isText) return [node];
    const children = node.content.content.flatMap(lift);
    if (specOf(node).isolating || !children.some(child => lifted.has(child)))
      return [withChildren(node, children)];
    const result: Node[] = [];
    let run: Node[] = [];
    let before: Node[] = [];
    const endRun = () => {
      if (!run.every(isEmptyPiece)) {
        const part = node.copy(Fragment.fromArray(run));
        result.push(before.length ? withAttrs(part, startAfter(node, before)) : part);
      }
      before = before.concat(run);
      run = [];
    };
    for (const child of children) {
      if (!lifted.has(child)) run.push(child);
      else {
        endRun();
        result.push(child);
      }
    }
    endRun();
    if (node.type !== a || !node.attrs.href || result.some(part => !lifted.has(part))) return result;
    const address = vqtext.create(null, markupStructureSchema.text(node.attrs.href));
    const link = node.copy(Fragment.from(address));
    lifted.add(link);
    return [...result, link];
  };
  return mapChildren(root, lift);
}

/** Nothing that a reader would miss. */
function isBlank(node: Node): boolean {
  if (node.isText) return !/[^ \t\r\n\f]/.test(node.text!);
  if (node.isLeaf) return node.type.name === 'br';
  return node.content.content.every(isBlank);
}

/** What stands in a list beside its items joins the item before it; without one it splits the list. */
function splitList(list: Node): readonly Node[] {
  const children = list.content.content;
  if (children.every(child => child.type.name === 'li' || isList(child))) return [list];
  const result: Node[] = [];
  const seen: Node[] = [];
  let part: Node[] = [];
  let partStart = {};
  const endPart = () => {
    if (part.length) result.push(withAttrs(list.copy(Fragment.fromArray(part)), partStart));
    part = [];
  };
  for (const child of children) {
    const before = part[part.length - 1];
    if (child.type.name === 'li' || isList(child)) {
      if (!part.length && seen.length) partStart = startAfter(list, seen);
      part.push(child);
      seen.push(child);
    } else if (isBlank(child)) continue;
    else if (before?.type.name === 'li') part[part.length - 1] = before.copy(before.content.addToEnd(child));
    else {
      endPart();
      result.push(child);
    }
  }
  endPart();
  return result;
}

function fixListChildren(node: Node): Node {
  return mapChildren(node, child => {
    const inner = fixListChildren(child);
    return isList(inner) ? splitList(inner) : inner;
  });
}

/** Values that fall apart into values of the same property; of the others each part alone means less. */
export function splitsAtSpaces(name: string, value: string): boolean {
  if (!value.includes(' ') || value.includes('(')) return false;
  // The last of two margins is the one at the sides; of more, it is not.
  if (/^(?:margin|padding)$/.test(name)) return value.split(' ').length === 2;
  return !/^(?:--vq-|font|border|background|outline|box-shadow|text-shadow|other-props)/.test(name);
}

function splitMultiValueStyles(node: Node): Node {
  return mapChildren(node, child => {
    const inner = child.isText ? child : splitMultiValueStyles(child);
    const style = styleOf(inner);
    if (!style?.includes(' ')) return inner;
    let changed = style;
    for (const { name, value } of styleDeclarations(style)) {
      const whole = value.trim();
      if (!splitsAtSpaces(name, whole)) continue;
      changed = setStyleProperty(changed, name, null, true);
      for (const part of whole.split(' ')) changed += `;${name}:${part}`;
    }
    return changed === style ? inner : withAttrs(inner, { style: changed });
  });
}

const passes = [
  reconcileDisplay,
  removeEmptyNodes,
  wrapTopLevelLines,
  replaceBrElements,
  unwrapPlainWrappers,
  partHeadings,
  convertTodoItems,
  liftMedia,
  fixListChildren,
  // What follows a picture in an item has become an item, and may start with a box.
  convertTodoItems,
  splitMultiValueStyles,
];

/** Gives markup the regular shape that the editor's schema reads. */
export const simplifyDoc = (doc: Node): Node => passes.reduce((node, pass) => pass(node), doc);

export function normalizeDoc(doc: Node, forceForeign: boolean, checkStyles = true): Node {
  return simplifyDoc(wrapForeign(doc, forceForeign, checkStyles));
}

function withDoc(state: EditorState, doc: Node): EditorState {
  return doc === state.doc
    ? state
    : state.apply(state.tr.replaceWith(0, state.doc.content.size, doc.content));
}

export const simplifyState = (state: EditorState): EditorState => withDoc(state, simplifyDoc(state.doc));

export const wrapForeignContent = (
  state: EditorState,
  forceForeign: boolean,
  checkStyles: boolean | 'clipboard' = true,
): EditorState => withDoc(state, wrapForeign(state.doc, forceForeign, !!checkStyles));

export const normalizeState = (
  state: EditorState,
  forceForeign: boolean,
  checkStyles: boolean | 'clipboard' = true,
): EditorState => withDoc(state, normalizeDoc(state.doc, forceForeign, !!checkStyles));
