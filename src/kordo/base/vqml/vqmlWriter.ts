import { Fragment, type Mark, type Node, type Schema } from 'prosemirror-model';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { isAttributes, type MarkupOutput } from './MarkupSerializer';
import { getStyleProperty, removeStyleProperty } from './styleUtils';
import { VqmlSerializer } from './vqmlSerializer';

const voidTags = new Set(
  'area base br col embed hr img input link meta param source track wbr vq-todo vq-media'.split(' '),
);

const escapes: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\t': '&#9;',
  '\n': '&#10;',
  '\r': '&#13;',
};
const escapeChar = (char: string) => escapes[char] ?? '';

/** What markup must escape, and what XML can't hold at all: control characters and halves of pairs. */
const unwritable = '\\0-\\x08\\x0b\\x0c\\x0e-\\x1f\\ufffe\\uffff\\p{Surrogate}';
const inText = new RegExp(`[&<>\\r${unwritable}]`, 'gu');
const inAttribute = new RegExp(`["&<>\\t\\n\\r${unwritable}]`, 'gu');

/** Where an element stands among check lists. */
enum Place {
  ordinary,
  /** Directly in a check list. */
  checkList,
  /** Deeper inside one. */
  insideCheckList,
}

/** Writes nodes as text. Check lists are stored as plain lists whose items start with a check box. */
class Writer {
  constructor(private readonly serializer: VqmlSerializer) {}

  fragment(fragment: Fragment, place: Place): string {
    let text = '';
    const open: { mark: Mark; start: string; end: string }[] = [];
    for (const node of fragment.content) {
      let same = 0;
      const marks = node.marks.length
        ? node.marks.filter(mark => this.serializer.marks[mark.type.name])
        : node.marks;
      while (same < open.length && same < marks.length && marks[same].eq(open[same].mark)) same++;
      while (open.length > same) text += open.pop()!.end;
      for (const mark of marks.slice(same)) {
        const around = this.output(this.serializer.marks[mark.type.name](mark, node.isInline), null, place);
        const hole = around.indexOf(holeMark);
        const start = hole < 0 ? around : around.slice(0, hole);
        open.push({ mark, start, end: hole < 0 ? '' : around.slice(hole + 1) });
        text += start;
      }
      text += this.output(this.serializer.nodes[node.type.name](node), node, place);
    }
    while (open.length) text += open.pop()!.end;
    return text;
  }

  /** The text of an output rule's answer, with the node's content in its hole. */
  private output(output: MarkupOutput, node: Node | null, place: Place): string {
    if (typeof output === 'string') return output.replace(inText, escapeChar);
    if (!Array.isArray(output))
      return this.dom('dom' in output ? output.dom : (output as globalThis.Node), place);
    const [tag, first] = output as [string, unknown];
    const attributes = isAttributes(first) ? first : undefined;
    // A check list that only holds other lists has no box to be known by: it is stored as a plain list.
    if (
      attributes?.style &&
      node?.type.name === 'todolist' &&
      !node.content.content.some(child => child.type.name === 'li')
    )
      attributes.style = removeStyleProperty(String(attributes.style), '--vq-todo') || null;
    return this.element(tag, attributes, place, inner =>
      (output as unknown[]).slice(attributes ? 2 : 1).map(part => {
        if (part === 0) return node ? this.fragment(node.content, inner) : holeMark;
        return part === null || part === undefined ? '' : this.output(part as MarkupOutput, node, inner);
      }),
    );
  }

  private dom(dom: globalThis.Node, place: Place): string {
    if (dom.nodeType === 3) return dom.nodeValue!.replace(inText, escapeChar);
    const children = (inner: Place) => Array.from(dom.childNodes, child => this.dom(child, inner));
    if (dom.nodeType === 11) return children(place).join('');
    if (dom.nodeType !== 1) return '';
    const attributes = Object.fromEntries(
      Array.from((dom as Element).attributes, ({ name, value }) => [name, value]),
    );
    return this.element((dom as Element).localName, attributes, place, children);
  }

  private element(
    tag: string,
    attributes: Record<string, unknown> | undefined,
    place: Place,
    children: (inner: Place) => string[],
  ): string {
    let inner = place === Place.ordinary ? Place.ordinary : Place.insideCheckList;
    let box = '';
    let style = attributes?.style as string | null | undefined;
    if (tag === 'ul' && style?.includes('--vq-todo:')) {
      inner = Place.checkList;
      style = removeStyleProperty(style, '--vq-todo');
    } else if (tag === 'li' && place !== Place.ordinary) {
      const checked = getStyleProperty(style, '--vq-checked') === 'true';
      if (style) style = removeStyleProperty(style, '--vq-checked');
      if (place === Place.checkList) {
        box = `<vq-todo checked="${checked}" />`;
        // An item that never was ticked is written like one that was.
        if (!style) attributes = { ...attributes, style: '' };
        style ??= '';
      }
    }
    let text = `<${tag}`;
    for (const name in attributes) {
      const value = name === 'style' ? style : attributes[name];
      if (value !== null && value !== undefined)
        text += ` ${name}="${String(value).replace(inAttribute, escapeChar)}"`;
    }
    if (voidTags.has(tag)) return `${text} />`;
    const parts = children(inner);
    if (box) addCheckBox(parts, box);
    return `${text}>${parts.join('')}</${tag}>`;
  }
}

/** Stands where a mark's content goes; no text holds it, for XML has no such character. */
const holeMark = '\0';

/** An item's check box is the first thing in its first block, unless one is there. */
function addCheckBox(children: string[], box: string): void {
  const content = children.join('');
  const start = content.startsWith('<') ? content.indexOf('>') + 1 : 0;
  if (!content) children.push(`<div>${box}</div>`);
  else if (start && !content.startsWith('<vq-todo', start) && content[start - 2] !== '/')
    children.splice(0, children.length, content.slice(0, start) + box + content.slice(start));
}

/** Nodes never change, so a block's text is written once: saving after a key press writes one block. */
const written = new WeakMap<Node, string>();

export const vqmlWriter = {
  /** Hidden elements of the loaded note, which the document doesn't hold. */
  hiddenElementString: '',

  setHiddenElementString(text: string): void {
    vqmlWriter.hiddenElementString = text;
  },

  /** A whole note as it is stored. */
  getVQML(content: Fragment | Node, schema: Schema): string {
    const writer = new Writer(VqmlSerializer.fromSchema(schema));
    const blocks = content instanceof Fragment ? content : content.content;
    let text = `${vqmlDoctype}<vq-note>`;
    for (const block of blocks.content) {
      let markup = written.get(block);
      if (markup === undefined) {
        markup = writer.fragment(Fragment.from(block), Place.ordinary);
        written.set(block, markup);
      }
      text += markup;
    }
    return `${text}${vqmlWriter.hiddenElementString}</vq-note>`;
  },
};

export const getVQML = vqmlWriter.getVQML;
