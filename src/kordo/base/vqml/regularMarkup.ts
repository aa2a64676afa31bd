/*
 * Tells whether a block already has the form that the normaliser would give it, by walking its
 * DOM. The walk alternates between a check of one node and a check of its children, and hands down
 * whether it is inside a table or a list. One irregular descendant makes the whole block
 * irregular. A wrong yes would let a block skip the work it needs, while a wrong no only costs
 * time, so doubtful cases should answer no.
 */
import { addressRuns } from '../../../common/trust/addresses';
import { splitsAtSpaces } from './markupNormalizer';
import { styleDeclarations } from './styles';

const words = (text: string) => new Set(text.split(' '));

const pieces = words(
  'a abbr acronym b bdo big cite code del dfn em font i ins kbd mark q s samp small span strike strong sub sup tt u ' +
    'var vq-crypt vq-text',
);
const blocks = words('div p h1 h2 h3 h4 h5 h6 ul ol li table tbody thead tr td th colgroup');
const leaves = words('hr col vq-media img');

const styles = new Map<string, boolean>();

/** Whether the normaliser has nothing to do about a style. Notes repeat few of them. */
function isRegularStyle(style: string): boolean {
  let regular = styles.get(style);
  if (regular === undefined) {
    // The verdict depends on the text of the style alone, so dropping the whole cache costs only
    // recomputation and keeps it from growing without end.
    if (styles.size > 1000) styles.clear();
    regular =
      !/display|float|-vq-codeblock|white-space/i.test(style) &&
      !(
        style.includes(' ') &&
        styleDeclarations(style).some(({ name, value }) => splitsAtSpaces(name, value.trim()))
      );
    styles.set(style, regular);
  }
  return regular;
}

function isRegular(node: Node, inTable: boolean, inList: boolean): boolean {
  if (node.nodeType !== Node.ELEMENT_NODE)
    return (
      node.nodeType !== Node.TEXT_NODE ||
      !/^(?:[\ufffc\u200b]|[ \t\f]*[\r\n][ \t\r\n\f]*)$/.test(node.nodeValue!)
    );
  const element = node as Element;
  const tag = element.localName;
  const style = element.getAttribute('style');
  if (style && !isRegularStyle(style)) return false;
  if (pieces.has(tag)) {
    if (tag === 'a' && addressRuns(element.getAttribute('href'))) return false;
    return childrenAre(element, pieces, inTable, inList);
  }
  if (!blocks.has(tag)) return tag === 'vq-todo' ? !inList : leaves.has(tag);
  if (tag === 'table') {
    if (inTable || inList) return false;
    return childrenAre(element, blocks, true, false);
  }
  if (tag === 'li' && !/^[uo]l$/.test(element.parentElement!.localName)) return false;
  const { firstChild } = element;
  if (!firstChild) return tag !== 'div' || !!style;
  // A break passes only here, as the sole child of a block; it is in none of the sets above.
  if (firstChild.nodeName === 'BR' && !firstChild.nextSibling) return true;
  const isList = tag === 'ul' || tag === 'ol';
  if (isList) {
    for (let child: Element | null = element.firstElementChild; child; child = child.nextElementSibling)
      if (!/^[uo]l$|^li$/.test(child.localName)) return false;
  }
  // The first child decides what the rest must be. In <div>a<p>b</p></div> it is text, so pieces
  // are expected and the p fails.
  const holdsBlocks =
    blocks.has((firstChild as Element).localName) || leaves.has((firstChild as Element).localName);
  if (holdsBlocks && /^h\d$/.test(tag)) return false;
  return childrenAre(element, holdsBlocks ? blocks : pieces, inTable, inList || isList);
}

/** Whether the children are all of one kind, blocks or pieces of a line, and regular themselves. */
function childrenAre(element: Element, kind: Set<string>, inTable: boolean, inList: boolean): boolean {
  for (let child = element.firstChild; child; child = child.nextSibling) {
    const name = (child as Element).localName;
    if (kind === blocks) {
      // Text and comments have no localName, so even blank text between blocks fails here.
      if (!blocks.has(name) && !(leaves.has(name) && !inList)) return false;
    } else if (name !== undefined && !pieces.has(name) && name !== 'vq-todo') return false;
    if (!isRegular(child, inTable, inList)) return false;
  }
  return true;
}

/**
 * Whether the normaliser would leave a top-level block as it is. Most blocks of a note are, since the
 * editor wrote them, and need not pass through it.
 */
export const isRegularBlock = (node: Node): boolean => {
  const name = (node as Element).localName;
  return (blocks.has(name) || name === 'hr' || name === 'vq-media') && isRegular(node, false, false);
};
