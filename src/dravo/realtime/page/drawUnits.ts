/*
 * Turns units into nodes for the page in two stages. The first builds a detached tree line by
 * line: the path of a line's last unit decides which blocks stay open around it, and the formats
 * of its letters and objects decide the inline elements within. The second serializes that tree,
 * wraps it in a root with the attributes of the editor's field and sends it through the plugins'
 * import. The lines must come in document order, because blocks and inline elements left open by
 * one unit or line are reused by the next.
 */
import { inertDocument, parseInert } from '../../../common/dom/inertDocument';
import { escapeMarkup } from '../../../common/text/escapeMarkup';
import { flattenElement } from '../../base/dom/changeNodes';
import { isBlockNode, isElementNode, matches } from '../../base/dom/nodeKinds';
import type { Editor } from '../../base/editor/Editor';
import { format } from '../../base/editor/format';
import { vqmlElements } from '../../base/editor/vqmlElements';
import { declarationsOf, writeStyle } from '../../base/styles/styleText';
import {
  type Block,
  columnsName,
  formatKinds,
  lineBounds,
  objectSelector,
  type Texts,
  type Unit,
  unpack,
} from '../units';
import { commentProperty } from './readPage';

const holdsNoText = 'hr, table, thead, tbody, tfoot, tr, ul, ol, dl';
/**
 * At the top level, a line that consists of just one such element gets no div around it.
 */
const standsForItself = ':is(img, vq-media, a)[style*="--vq-"]';

/** Only what a stored note may have. */
function create(tag: string, attributes: Texts): HTMLElement {
  // An attribute that vqmlElements doesn't list for this tag is dropped without notice, and a tag
  // with no entry there gets none at all.
  const element = inertDocument.createElement(tag);
  for (const [name, value] of Object.entries(attributes))
    if (vqmlElements.get(tag)?.has(name)) element.setAttribute(name, value);
  return element;
}

/** Whether a peer may name it as something that holds text. */
const isHolder = (tag: string) =>
  vqmlElements.has(tag) && !/^(?:vq-.*|area|br|col|colgroup|img|map)$/.test(tag);

/**
 * A tag that can't hold text, such as br, becomes a div, so that its line still has a block to
 * stand in.
 */
function drawBlock({ tag, looks }: Block): HTMLElement {
  const attributes = unpack(looks);
  const block = create(isHolder(tag) ? tag : 'div', attributes);
  const columns = tag === 'table' ? attributes[columnsName]?.split('\n') : undefined;
  // The columns are kept as one text with a line for each: two lines give a colgroup with two col
  // elements, ahead of the rows that are appended later.
  if (columns)
    block.appendChild(create('colgroup', {})).append(...columns.map(each => create('col', unpack(each))));
  return block;
}

function drawObject(markup: string): Node | string {
  // Only the first element counts; if it doesn't match, the empty string makes the caller append
  // nothing.
  const object = parseInert(markup).firstElementChild;
  return object?.matches(objectSelector) ? object : '';
}

interface Wrapper {
  /**
   * Equal keys at the same depth let an element stay open across a change of formats.
   */
  key: string;
  create(): HTMLElement;
}

/** The elements around text of these formats, the outermost first. */
function wrappersOf(formats: Texts): Wrapper[] {
  const ofKind = (kind: string) =>
    Object.entries(formats)
      .filter(([name]) => name.startsWith(kind))
      .map(([name, value]): [string, string] => [name.slice(kind.length), value]);
  const styled = (declarations: [string, string][]): Wrapper => ({
    key: JSON.stringify(declarations),
    create() {
      const span = create('span', {});
      writeStyle(span, declarations);
      return span;
    },
  });
  // All styles share the one innermost span, so a change of any of them replaces that span, while
  // the comments and elements around it can stay open.
  const styles = ofKind(formatKinds.style);
  return [
    ...ofKind(formatKinds.comment).map(([id]) => styled([[commentProperty, id]])),
    ...ofKind(formatKinds.element).map(([name, attributes]) => {
      // Only the word before the first space is the tag, but the key takes the whole name, so two
      // entries with the same tag remain distinct.
      const [tag] = name.split(' ');
      const isInline = isHolder(tag) && !isBlockNode(create(tag, {}));
      return { key: name + attributes, create: () => create(isInline ? tag : 'span', unpack(attributes)) };
    }),
    ...(styles.length ? [styled(styles)] : []),
  ];
}

const styleOf = (element: Element) => declarationsOf(element.getAttribute('style') ?? '');
const isMarker = (element: Element) => styleOf(element)[0]?.[0] === commentProperty;

/** A run of text has all of its formatting on one element. */
function mergeInto(outer: HTMLElement): void {
  const [inner, other] = outer.childNodes;
  const isStyle = matches(inner, 'span[style]') && inner.attributes.length === 1 && !isMarker(inner);
  // With a second child, the inner style would spread to text that doesn't have it. A comment's
  // marker keeps its span to itself.
  if (other || !isStyle || !outer.matches('a, span') || isMarker(outer)) return;
  writeStyle(outer, [...styleOf(outer), ...styleOf(inner)]);
  flattenElement(inner);
}

function drawLine(units: readonly Unit[]): DocumentFragment {
  const line = inertDocument.createDocumentFragment();
  const made: HTMLElement[] = [];
  let open: { key: string; element: HTMLElement }[] = [];
  let wouldCollapse = true;
  let text = '';
  const append = (content: Node | string) => content && (open.at(-1)?.element ?? line).append(content);
  const endText = () => {
    append(text);
    text = '';
  };
  units.forEach(({ kind, value, formats }, i) => {
    if (formats !== units[i - 1]?.formats) {
      // The gathered letters belong to the elements still open, so they must be written before
      // those change.
      endText();
      const wrappers = wrappersOf(unpack(formats));
      const stays = open.findIndex(({ key }, depth) => key !== wrappers[depth]?.key);
      if (stays >= 0) open = open.slice(0, stays);
      for (const { key, create } of wrappers.slice(open.length)) {
        const element = create();
        append(element);
        made.push(element);
        open.push({ key, element });
      }
    }
    // HTML collapses blanks in a row and at a line's edges. Of two blanks between a and b, the
    // first stays ordinary and the second becomes a no-break space.
    const letter = value === ' ' && (wouldCollapse || i === units.length - 1) ? '\u00a0' : value;
    wouldCollapse = letter === ' ';
    if (kind === 'letter') text += letter;
    else {
      endText();
      append(drawObject(value));
    }
  });
  endText();
  // Children were made after their parents, so the reverse order lets a style climb through
  // several levels.
  for (const element of made.reverse()) mergeInto(element);
  return line;
}

/** The units as a stored note has them. */
function markupOf(units: readonly Unit[]): string {
  const root = inertDocument.createElement('div');
  const bounds = lineBounds(units);
  let open: { block: Block; element: HTMLElement }[] = [];
  let lastHolder: HTMLElement | undefined;
  for (let i = 1; i < bounds.length; i++) {
    const { path } = units[bounds[i] - 1];
    const line = drawLine(units.slice(bounds[i - 1], bounds[i]).filter(({ kind }) => kind !== 'end'));
    // Blocks are compared as objects, not by content: two paragraphs that look the same stay
    // apart, and lines share an element only if their paths hold the same Block.
    const stays = open.findIndex(({ block }, depth) => block !== path[depth]);
    if (stays >= 0) open = open.slice(0, stays);
    for (const block of path.slice(open.length))
      open.push({ block, element: (open.at(-1)?.element ?? root).appendChild(drawBlock(block)) });
    let holder = open.at(-1)?.element ?? root;
    // Read before the line is appended, since that empties the fragment.
    const { firstChild, lastChild } = line;
    if (holder.matches(holdsNoText)) {
      // Words whose own line somebody has deleted.
      if (firstChild) holder.before(create('div', {}));
      // With words, this is the div just put there; without any, the fragment is empty and nothing
      // changes.
      holder.previousElementSibling?.append(line);
      continue;
    }
    const isBare = firstChild === lastChild && matches(firstChild, standsForItself);
    if (holder === root && !isBare) holder = root.appendChild(create('div', {}));
    const { lastChild: before } = holder;
    const isAfterBreak = isElementNode(before) && before.localName === 'br';
    // Lines of one block are parted by a br, unless one is there already. For a, an empty line and
    // b this gives a, br, br, b: the second br is the empty line itself and also parts it from b.
    if (holder === lastHolder && holder !== root && !isAfterBreak && !isBlockNode(before))
      holder.append(create('br', {}));
    holder.append(firstChild ? line : create('br', {}));
    lastHolder = holder;
  }
  return root.innerHTML;
}

/** The units as they are edited. They come in as a stored note does: cleaned, and through every filter. */
export function drawUnits(editor: Editor, units: readonly Unit[]): ChildNode[] {
  if (!units.length) return [];
  const root = [...editor.field.attributes].map(({ name, value }) => ` ${name}="${escapeMarkup(value)}"`);
  const markup = `<vq-note${root.join('')}>${markupOf(units)}</vq-note>`;
  // Most of what the filters would announce is in the page already.
  const speak = editor.silence();
  const { realtime } = editor.context;
  realtime.isDrawing = true;
  try {
    // The copy is an array, as childNodes is live and would shrink while the caller moves the
    // nodes.
    return [...editor.plugins.importContents(markup, format.VQML).childNodes];
  } finally {
    // Runs even if the import throws, so the flag doesn't stay up after a failed drawing.
    realtime.isDrawing = false;
    speak();
  }
}
