/*
 * Turns document nodes into strings of markup. `write` is the way in: it escapes text, lets box
 * kinds present themselves and sends other nodes to a rule found by type name. Rules of containers
 * go through `runsToMarkup` or `each`, which come back to `write` for the children, so position
 * and depth travel down with the recursion. Marks are laid around a run by `runsToMarkup`, not by
 * `write`. The one state that changes is the count of code blocks, so a writer serves a single
 * document.
 */
import type { Mark, Node } from 'prosemirror-model';
import { addressRuns } from '../../../common/trust/addresses';
import { boxKindOf } from '../../base/blocks/boxKinds';
import { formatDateMarkupText } from '../../base/dates/formatDateMarkupText';
import { fontPixels } from '../../base/looks/fonts';
import { isBoldWeight } from '../../base/schema/boldMarks';
import { defaultAvatarImage } from '../../base/schema/editorConstants';
import { leafText } from '../../base/text/readableText';
import { attachmentToMarkup } from './attachmentToMarkup';
import { emojiToImage, escapeAttribute, escapeText, kebabCase } from './blockNoteText';
import { codeBlockToMarkup } from './codeBlockToMarkup';
import { tableToMarkup } from './tableToMarkup';

const paragraphStyles = [
  'backgroundColor',
  'color',
  'indent',
  'lineHeight',
  'marginBottom',
  'marginTop',
  'marginLeft',
  'marginRight',
  'textAlign',
];

/**
 * The node's own style comes first, so an attribute for the same property stands later and wins. A
 * missing semicolon is added between the two: `color:red` with a `textAlign` of `center` gives
 * `color:red;text-align:center;`. Falsy attributes, 0 among them, are left out.
 */
function styleOf({ attrs }: Node): string {
  const own = String(attrs.style ?? '').trim();
  const declared = paragraphStyles
    .filter(name => attrs[name])
    .map(name => `${kebabCase(name)}:${attrs[name]};`);
  return escapeAttribute((own && !own.endsWith(';') ? `${own};` : own) + declared.join(''));
}

type Wrap = [start: string, end: string];
const span = (style: string): Wrap => [`<vq-span style="${escapeAttribute(style)}">`, '</vq-span>'];

/** The marks that the Windows host wants in an element of their own besides. */
const wrappedOnWindows = ['bold', 'italic', 'link', 'strikethrough', 'abbr', 'underline'];

/**
 * Null means that the mark has no element here; `wrap` then keeps the content and drops only the
 * mark. Unknown marks end this way too, while an unknown node makes `write` throw.
 */
function markWrap({ type, attrs }: Mark): Wrap | null {
  switch (type.name) {
    case 'bold':
      return ['<b>', '</b>'];
    case 'fontweight':
      return isBoldWeight(attrs) ? ['<b>', '</b>'] : null;
    case 'italic':
      return ['<i>', '</i>'];
    case 'underline':
      return ['<u>', '</u>'];
    case 'strikethrough':
      return ['<s>', '</s>'];
    // 10² is not 102.
    case 'superscript':
      return ['<sup>', '</sup>'];
    case 'subscript':
      return ['<sub>', '</sub>'];
    case 'link':
      return addressRuns(attrs.href) ? null : [`<a href="${escapeAttribute(attrs.href)}">`, '</a>'];
    case 'code':
      return ['<vq-code class="vqcp-kordo-inline-codeblock">', '</vq-code>'];
    case 'abbr':
      return [`<abbr style="${escapeAttribute(attrs.style)}" lang="lineHeight">`, '</abbr>'];
    case 'highlight': {
      const color = escapeAttribute(attrs.bgColor || 'inherit');
      const start = `<vq-span class="kordo-text-highlight" hlcolor="${color}" style="background-color:${color}">`;
      return [start, '</vq-span>'];
    }
    case 'fontname':
      return span(`font-family:${String(attrs.fontname || 'inherit').replaceAll('"', "'")}`);
    case 'forecolor':
      return span(`color:${attrs.color || 'inherit'}`);
    case 'fontsize': {
      // Points and pixels are one to the hosts.
      const size = attrs.unit === 'pt' ? attrs.value : fontPixels(attrs);
      // No size, or 0, becomes `inherit`. A value of 12 in `pt` gives `12pt`, and a `fontPixels`
      // result of 16 gives `16pt`.
      return span(`font-size:${size ? `${size}pt` : 'inherit'}`);
    }
    default:
      return null;
  }
}

type Rule = (node: Node, pos: number, depth: number) => string;

const mapLabels = { missingPlace: '地点', start: '起点', end: '目的地', other: '点击查看百度地图' };

/** Writes the note as the markup that the desktop hosts present. Each of them has its own forms. */
export class BlockNoteWriter {
  readonly isWindows: boolean;
  /**
   * Runs over the writer's whole life, so that just the first code block brings the style sheet. A
   * writer used again for a second document would leave the style out there.
   */
  private codeBlocks = 0;

  constructor(private readonly client: string) {
    this.isWindows = client === 'win';
  }

  /** `pos` is where the node starts; blocks of the note itself have the depth 1. */
  write(node: Node, pos: number, depth: number): string {
    if (node.isText) return this.textToMarkup(node.text);
    const { name } = node.type;
    const box = boxKindOf(name);
    if (box) return box.toPresentation(node, this.runsToMarkup(node, pos, depth), this.isWindows);
    // `hasOwn` keeps a name such as `constructor` from finding something that the table inherits.
    // A node type new to the schema needs a rule or a box kind, or the whole export stops here.
    if (!Object.hasOwn(this.rules, name)) throw new Error(`no rule presents "${name}"`);
    return this.rules[name](node, pos, depth);
  }

  /** What a block holds, run by run. */
  runsToMarkup(parent: Node, pos: number, depth = 2): string {
    let runs = '';
    parent.forEach((run, offset) => {
      // The reduce starts from the bare run, so the first mark ends up innermost: bold, then
      // italic, puts the bold element inside the italic one. The 1 added to `pos` steps over the
      // parent's opening token.
      runs += run.marks.reduce(
        (content, mark) => this.wrap(content, mark),
        this.write(run, pos + 1 + offset, depth + 1),
      );
    });
    return `<vq-span>${runs}</vq-span>`;
  }

  private textToMarkup(text: unknown): string {
    // Escaping has to come first, as it would break the image elements that `emojiToImage` puts
    // in.
    const escaped = escapeText(text);
    return this.isWindows ? emojiToImage(escaped) : escaped;
  }

  private wrap(content: string, mark: Mark): string {
    const wrap = markWrap(mark);
    const marked = wrap ? wrap[0] + content + wrap[1] : content;
    // On Windows a mark without an element still gets a bare span, and the listed marks get one
    // around their element. Highlight and font marks are spans already and get no second one.
    const isWrapped = this.isWindows && (!wrap || wrappedOnWindows.includes(mark.type.name));
    return isWrapped ? `<vq-span>${marked}</vq-span>` : marked;
  }

  private each(parent: Node, pos: number, write: (child: Node, at: number) => string): string {
    const pieces: string[] = [];
    parent.forEach((child, offset) => {
      pieces.push(write(child, pos + 1 + offset));
    });
    return pieces.join('');
  }

  /**
   * The tag name goes into the markup unescaped, so it is used just on Windows and just when it is
   * all word characters; otherwise the tag is `div`. The section is for filled paragraphs of the
   * note itself, so those in lists and cells, which are deeper than 1, get none.
   */
  private readonly paragraph: Rule = (node, pos, depth) => {
    const tag = this.isWindows && /^\w+$/.test(node.attrs.tagName ?? '') ? node.attrs.tagName : 'div';
    const content = node.childCount ? this.runsToMarkup(node, pos, depth) : '';
    const markup = `<${tag} style="${styleOf(node)}">${content}</${tag}>`;
    return depth === 1 && content && !this.isWindows ? `<vq-section>${markup}</vq-section>` : markup;
  };

  private readonly checkList: Rule = (list, pos, depth) => {
    const items = this.each(list, pos, (item, at) => {
      // A child that is not an `li`, such as a nested list, has no box to tick: its own rule
      // writes it, and it is indented.
      if (item.type.name !== 'li')
        return `<div style="padding-left:2em">${this.write(item, at, depth + 1)}</div>`;
      const classes = `vq-todo${item.attrs.checked ? ' vq-todo-checked' : ''}`;
      const box = `<vq-todo><object class="${classes}"></object></vq-todo>`;
      return `<div style="display:flex;" class="${classes}">${box}${this.runsToMarkup(item, at, depth + 1)}</div>`;
    });
    return depth === 1 && !this.isWindows ? `<vq-section>${items}</vq-section>` : items;
  };

  private readonly listToMarkup =
    (tag: string): Rule =>
    (list, pos, depth) => {
      // A start that is missing, 0 or not a number counts as 1, and 1 is not written out. A start
      // of 3 is.
      const first = Number(list.attrs.start) || 1;
      const start = first === 1 ? '' : ` start="${first}"`;
      return `<${tag}${start}>${this.each(list, pos, (item, at) => this.write(item, at, depth + 1))}</${tag}>`;
    };

  private readonly image: Rule = ({ attrs }) => {
    const hash = escapeAttribute(attrs.hash);
    const mime = escapeAttribute(attrs.mime);
    // The host finds its own pictures by their hash; one of the web has none.
    if (this.client === 'mac' && hash)
      return `<embed src="?hash=${hash}" id="vq-media:${mime}:${hash}:none:none" x-corvanta-mime="${mime}" class="vq-media vqcp-kordo-image"/>`;
    const name = escapeAttribute(attrs.filename || 'Image');
    const picture = `<img src="${escapeAttribute(attrs.url || attrs.src)}" type="${mime}" class="vq-media vqcp-kordo-image" data-filename="${name}"/>`;
    return this.isWindows ? picture : `<div class="vqcp-media-container">${picture}</div>`;
  };

  private readonly map: Rule = ({ attrs }) => {
    // A name can hold the word `undefined` as text, which a label replaces: from `undefined` to
    // `B` reads `起点 - B`. A null name becomes empty text instead.
    const named = (name: unknown, missing: string) => String(name ?? '').replaceAll('undefined', missing);
    const { missingPlace, start, end, other } = mapLabels;
    let label = other;
    if (attrs.mapType === 'poi') label = named(attrs.poiName, missingPlace);
    if (attrs.mapType === 'dir') label = `${named(attrs.fromName, start)} - ${named(attrs.toName, end)}`;
    return this.link(attrs.baiduLink, label);
  };

  private readonly empty: Rule = () => '<vq-span></vq-span>';

  private readonly code: Rule = (node, pos) => codeBlockToMarkup(node, pos, this.codeBlocks++ === 0);

  private readonly table: Rule = (node, pos) => tableToMarkup(node, pos, this);

  private readonly attachment: Rule = node => attachmentToMarkup(node, this.client);

  /**
   * Takes the address and label raw and escapes each once; a caller that escaped them before would
   * have `&` escaped twice. Where `addressRuns` holds, just the label is left, as `markWrap` does
   * for linked text.
   */
  private link(address: string | null, label: unknown): string {
    if (addressRuns(address)) return escapeText(label);
    return `<a href="${escapeAttribute(address)}">${escapeText(label)}</a>`;
  }

  /**
   * Class fields are set in the order in which they stand, so this table must stay below the rules
   * that it takes from other fields. Moved above them, it would hold undefined for those types.
   */
  private readonly rules: { readonly [type: string]: Rule } = {
    p: this.paragraph,
    h: (node, pos, depth) => {
      const tag = `h${node.attrs.level}`;
      return `<${tag} style="${styleOf(node)}">${this.runsToMarkup(node, pos, depth)}</${tag}>`;
    },
    ul: this.listToMarkup('ul'),
    ol: this.listToMarkup('ol'),
    li: (node, pos, depth) => `<li>${this.runsToMarkup(node, pos, depth)}</li>`,
    todolist: this.checkList,
    todo: ({ attrs }) => {
      const classes = `vq-todo${attrs.checked ? ' vq-todo-checked' : ''}`;
      return `<vq-todo><object class="${classes}"></object></vq-todo>`;
    },
    selstart: this.empty,
    selend: this.empty,
    fallback: this.empty,
    hr: () => '<hr/>',
    sectionbreak: () => '',
    codeblock: this.code,
    // What the page shows is nothing without the typesetter's styles.
    mathblock: node => `<div class="vqcp-kordo-mathblock">${escapeText(leafText(node))}</div>`,
    // Trimming first keeps line breaks at either end from becoming empty lines. The breaks are put
    // in after escaping, or they would show as text.
    foreigncontent: node =>
      `<div>${this.textToMarkup(leafText(node).trim()).replaceAll('\n', '<br/>')}</div>`,
    table: this.table,
    smarttable: this.table,
    image: this.image,
    img: this.image,
    file: this.attachment,
    audio: this.attachment,
    video: this.attachment,
    baidumap: this.map,
    bookmark: ({ attrs }) => this.link(attrs.href, attrs.title || attrs.href),
    onlinevideo: ({ attrs }) => this.link(attrs.href, attrs.href),
    baidupan: ({ attrs }) => this.link(attrs.path, attrs.name),
    wemeet: ({ attrs }) => this.link(attrs.meetingLink, attrs.name),
    date: ({ attrs }) => escapeText(formatDateMarkupText(attrs.timestamp, attrs.type)),
    // What is encrypted stays so.
    crypt: () => '******',
    capsuletext: ({ attrs }) => `<vq-span>${this.textToMarkup(attrs.title)}</vq-span>`,
    membercapsule: ({ attrs }) => {
      const avatar = escapeAttribute(attrs.avatar || defaultAvatarImage);
      return `<span class="vqcp-kordo-membercapsule"><img src="${avatar}"/>${this.textToMarkup(attrs.name)}</span>`;
    },
  };
}
