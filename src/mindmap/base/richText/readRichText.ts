import { blockTypeOf, type CustomStyles, handleNodeStyle, isContainer } from './blocks';
import { marks } from './marks';
import type { Marks, RichTextBlock, RichTextLeaf } from './RichTextEditor';

const lineBreak = Symbol('line break');
/** Where a line of another program begins or ends. */
const lineEdge = Symbol('line edge');
type Read = RichTextBlock | RichTextLeaf | typeof lineBreak | typeof lineEdge;

const isBlock = (node: Read): node is RichTextBlock => typeof node === 'object' && 'children' in node;
const isLeaf = (node: Read): node is RichTextLeaf => typeof node === 'object' && 'text' in node;

const foreignLines = 'div, section, article, header, footer, main, h4, h5, h6, pre, tr, dt, dd';

/** Reads HTML into blocks, with the marks of the elements around each text. */
export function readRichText(parent: Element, customStyles: CustomStyles = {}): RichTextBlock[] {
  const defaults: Marks = customStyles.fontSize ? { fontSize: customStyles.fontSize } : {};

  function readMarks(element: HTMLElement, inherited: Marks): Marks {
    const own: Marks = Object.assign({}, ...Object.values(marks).map(mark => mark.toJSON(element)));
    // The inner marks come first, as the writer nests them: a text that is read and written stays the same.
    return { ...own, ...inherited, ...own, ...(!own.fontSize && !inherited.fontSize && defaults) };
  }

  function readNode(node: Node, inherited: Marks): Read[] {
    if (node instanceof Text || node.nodeType === 3) return [{ ...inherited, text: node.textContent ?? '' }];
    if (node.nodeType !== 1) return [];
    const element = node as HTMLElement;
    if (element.tagName === 'BR') return [lineBreak];
    if (element.matches('style, script, title')) return [];
    const own = readMarks(element, inherited);
    const inner = [...element.childNodes].flatMap(child => readNode(child, own));
    const type = blockTypeOf(element.tagName);
    if (!type) {
      const read = inner.length ? inner : [{ ...own, text: '' }];
      return element.matches(foreignLines) ? [lineEdge, ...read, lineEdge] : read;
    }
    const styles = isContainer(type) ? {} : handleNodeStyle(type, element, customStyles);
    const children = childrenOf(
      inner.filter(node => node !== lineEdge),
      own,
    );
    return [{ type, ...styles, children }];
  }

  /**
   * The editing framework takes either blocks or texts in a block, and merges the texts. So a line
   * break between texts becomes part of them, and texts beside blocks get a paragraph.
   */
  function childrenOf(inner: Read[], own: Marks): RichTextBlock['children'] {
    if (inner.some(isBlock)) {
      const blocks: RichTextBlock[] = [];
      let texts: Read[] = [];
      const wrap = () => {
        if (texts.some(text => isLeaf(text) && text.text.trim()))
          blocks.push({ type: 'paragraph', children: childrenOf(texts, own) });
        texts = [];
      };
      for (const node of inner) {
        if (!isBlock(node)) texts.push(node);
        else {
          wrap();
          blocks.push(node);
        }
      }
      wrap();
      return blocks;
    }
    const leaves = inner.flatMap((node, i): RichTextLeaf[] => {
      // Other editors write an empty line as a block with one line feed.
      if (isLeaf(node)) return [inner.length === 1 && node.text === '\n' ? { ...node, text: '' } : node];
      return i === inner.length - 1 ? [] : [{ ...own, text: '\n' }];
    });
    return leaves.length ? leaves : [{ ...own, text: '' }];
  }

  const paragraph = (...texts: RichTextLeaf[]): RichTextBlock => ({ type: 'paragraph', children: texts });
  const blocks: RichTextBlock[] = [];
  let loose: RichTextLeaf[] = [];
  /** Texts that follow each other outside any block are one line. One alone is taken without its formats. */
  const wrap = () => {
    if (loose.length > 1) blocks.push(paragraph(...loose));
    else
      for (const { text } of loose) blocks.push(paragraph({ ...defaults, text: text === '\n' ? '' : text }));
    loose = [];
  };
  for (const node of [...parent.childNodes].flatMap(child => readNode(child, {}))) {
    if (isLeaf(node)) {
      if (node.text) loose.push(node);
      continue;
    }
    wrap();
    if (node !== lineEdge) blocks.push(isBlock(node) ? node : paragraph({ ...defaults, text: '' }));
  }
  wrap();
  return blocks;
}

/** A document always has a place to write in. */
export function readDocument(html: string, customStyles?: CustomStyles): RichTextBlock[] {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  const blocks = readRichText(body, customStyles);
  return blocks.length ? blocks : [{ type: 'paragraph', children: [{ text: '' }] }];
}
