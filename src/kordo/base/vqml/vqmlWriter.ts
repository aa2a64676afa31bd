import { Fragment, type Mark, type Node, type Schema } from 'prosemirror-model';
import { vqmlDoctype } from '../../../common/text/vqmlDoctype';
import { withoutInvalidXml } from '../../../common/text/withoutInvalidXml';
import { isAttributes, type MarkupOutput } from './MarkupSerializer';
import { getStyleProperty, removeStyleProperty } from './styles';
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
const escaped = (text: string, special: RegExp) =>
  withoutInvalidXml(text).replace(special, char => escapes[char]);

/** Most texts have nothing that must be escaped or left out, and telling so is quick. */
const mayNeedEscape = /["&<>]|[^ -\ud7ff\ue000-\ufffd]/;

const escapeText = (text: string) => (mayNeedEscape.test(text) ? escaped(text, /[&<>\r]/g) : text);
const escapeAttribute = (text: string) => (mayNeedEscape.test(text) ? escaped(text, /["&<>\t\n\r]/g) : text);

/** Where an element stands among check lists. */
enum Place {
  ordinary,
  /** Directly in a check list. */
  checkList,
  /** Deeper inside one. */
  insideCheckList,
}

/** What stands before and after the text that a mark covers. */
interface Around {
  start: string;
  end: string;
}

/** Stands where a mark's content goes; no text holds it, for XML has no such character. */
const holeMark = '\0';

const startsWithBox = ({ type, firstChild }: Node) =>
  type.name === 'li' && firstChild?.firstChild?.type.name === 'todo';

/** Read again, a box makes a check list of its whole list: the items without one are written as lists of their own. */
function partedByBoxes(list: Node): readonly Node[] {
  if (list.type.name !== 'ul' || !list.children.some(startsWithBox)) return [list];
  const parts: Node[][] = [];
  let last: boolean | undefined;
  for (const child of list.children) {
    const hasBox = child.type.name === 'li' ? startsWithBox(child) : last;
    if (!parts.length || (last !== undefined && hasBox !== last)) parts.push([]);
    parts[parts.length - 1].push(child);
    last = hasBox;
  }
  return parts.map(items => list.copy(Fragment.from(items)));
}

/** Writes nodes as text. Check lists are stored as plain lists whose items start with a check box. */
class Writer {
  private readonly around = new Map<Mark, Around>();

  constructor(private readonly serializer: VqmlSerializer) {}

  fragment({ content }: Fragment, place: Place): string {
    let text = '';
    const open: Mark[] = [];
    const close = (count: number) => {
      while (open.length > count) text += this.aroundOf(open.pop()!).end;
    };
    for (const node of content) {
      if (open.length || node.marks.length) {
        const marks = node.marks.filter(mark => this.serializer.marks[mark.type.name]);
        let same = 0;
        while (same < open.length && same < marks.length && marks[same].eq(open[same])) same++;
        close(same);
        for (; same < marks.length; same++) {
          open.push(marks[same]);
          text += this.aroundOf(marks[same]).start;
        }
      }
      for (const part of partedByBoxes(node))
        text += this.output(this.serializer.nodes[part.type.name](part), part, place);
    }
    close(0);
    return text;
  }

  private aroundOf(mark: Mark): Around {
    let around = this.around.get(mark);
    if (!around) {
      const markup = this.output(this.serializer.marks[mark.type.name](mark, true), null, Place.ordinary);
      const [start, end = ''] = markup.split(holeMark);
      around = { start, end };
      this.around.set(mark, around);
    }
    return around;
  }

  /** The text of an output rule's answer, with the node's content in its hole. */
  private output(output: MarkupOutput, node: Node | null, place: Place): string {
    if (typeof output === 'string') return escapeText(output);
    if (!Array.isArray(output))
      return this.dom('dom' in output ? output.dom : (output as globalThis.Node), place);
    const parts = output as readonly unknown[];
    const attributes = isAttributes(parts[1]) ? parts[1] : undefined;
    // A check list that only holds other lists has no box to be known by: it is stored as a plain list.
    if (
      attributes?.style &&
      node?.type.name === 'todolist' &&
      !node.content.content.some(child => child.type.name === 'li')
    )
      attributes.style = removeStyleProperty(String(attributes.style), '--vq-todo') || null;
    return this.element(parts[0] as string, attributes, place, inner => {
      let text = '';
      for (let i = attributes ? 2 : 1; i < parts.length; i++) {
        const part = parts[i];
        if (part === 0) text += node ? this.fragment(node.content, inner) : holeMark;
        else if (part !== null && part !== undefined) text += this.output(part as MarkupOutput, node, inner);
      }
      return text;
    });
  }

  private dom(dom: globalThis.Node, place: Place): string {
    if (dom.nodeType === 3) return escapeText(dom.nodeValue!);
    const children = (inner: Place) => Array.from(dom.childNodes, child => this.dom(child, inner)).join('');
    if (dom.nodeType === 11) return children(place);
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
    children: (inner: Place) => string,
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
      if (value !== null && value !== undefined) text += ` ${name}="${escapeAttribute(String(value))}"`;
    }
    if (voidTags.has(tag)) return `${text} />`;
    const content = children(inner);
    return `${text}>${box ? withCheckBox(content, box) : content}</${tag}>`;
  }
}

/** An item's check box is the first thing in its first block, unless one is there. */
function withCheckBox(content: string, box: string): string {
  if (!content) return `<div>${box}</div>`;
  const start = content.startsWith('<') ? content.indexOf('>') + 1 : 0;
  const takesBox = start && !content.startsWith('<vq-todo', start) && content[start - 2] !== '/';
  return takesBox ? content.slice(0, start) + box + content.slice(start) : content;
}

/** Nodes never change, so a block's text is written once: saving after a key press writes one block. */
const written = new WeakMap<Node, string>();

function blockMarkup(writer: Writer, block: Node): string {
  let markup = written.get(block);
  if (markup === undefined) {
    markup = writer.fragment(Fragment.from(block), Place.ordinary);
    written.set(block, markup);
  }
  return markup;
}

/** They are kept with the files, and not in the markup. */
function fileNamesIn(block: Node): string {
  const names: unknown[] = [block.attrs.filename];
  // However many texts a block's formats make of its words.
  block.descendants(({ isText, attrs }) => void (isText || names.push(attrs.filename)));
  return names.join();
}

/** Whether both documents are stored as the same text. Only blocks that differ are written. */
export function isStoredAlike(one: Node, other: Node): boolean {
  if (one.content.size !== other.content.size || one.childCount !== other.childCount) return false;
  if (one.eq(other)) return true;
  const writer = new Writer(VqmlSerializer.fromSchema(one.type.schema));
  return one.children.every((block, index) => {
    const its = other.child(index);
    if (block === its) return true;
    return fileNamesIn(block) === fileNamesIn(its) && blockMarkup(writer, block) === blockMarkup(writer, its);
  });
}

let writingAhead = 0;

/** Writes a loaded note's blocks while the page has nothing else to do, so that its first save is as quick as later ones. */
export function writeAhead({ content, type: { schema } }: Node): void {
  const writer = new Writer(VqmlSerializer.fromSchema(schema));
  let next = 0;
  const write = (deadline: IdleDeadline) => {
    while (next < content.childCount && deadline.timeRemaining() > 2)
      blockMarkup(writer, content.child(next++));
    if (next < content.childCount) writingAhead = requestIdleCallback(write);
  };
  if (!('requestIdleCallback' in globalThis)) return;
  cancelIdleCallback(writingAhead);
  writingAhead = requestIdleCallback(write);
}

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
    for (const block of blocks.content) text += blockMarkup(writer, block);
    return `${text}${vqmlWriter.hiddenElementString}</vq-note>`;
  },
};

export const getVQML = vqmlWriter.getVQML;
