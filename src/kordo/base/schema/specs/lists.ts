import type { DOMOutputSpec, Node } from 'prosemirror-model';
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import type { AttrSpec, Attrs, KordoNodeSpec, MarkupRule } from '../specTypes';
import { aiAttributes, declaredWithData, each, local, markup, orBoolean, orNumber } from './attributes';
import { inlineStyle, withDeclarations } from './styleText';

type Table = Record<string, AttrSpec>;

/**
 * Translates the values of the HTML type attribute into CSS names: "a" gives lower-alpha. A value
 * that is not a key here, such as "square", is taken as a CSS name already and passed through.
 */
const markers: Record<string, string> = {
  1: 'decimal',
  a: 'lower-alpha',
  A: 'upper-alpha',
  i: 'lower-roman',
  I: 'upper-roman',
};

/** How a list numbers its items, or what stands before them. */
export const markerOf = ({ attrs, type }: Node): string =>
  markers[attrs.type] ?? (attrs.type || (type.name === 'ol' ? 'decimal' : 'disc'));

/** A list's type and an item's colours, as declarations. */
const listStyle = ({ attrs }: Node, style: string | undefined) =>
  withDeclarations(style, {
    'background-color': attrs.backgroundColor,
    color: attrs.color,
    'line-height': attrs.lineHeight,
    'list-style-type': markers[attrs.type] ?? attrs.type,
  });

/**
 * Serves lists and items alike: attributes a node type lacks are undefined here. When no
 * declaration remains, the style attribute is left out instead of being written empty.
 */
const withListStyle = (node: Node, written: Record<string, string>) => {
  const { style, ...rest } = written;
  const text = listStyle(node, style);
  return text ? { ...rest, style: text } : rest;
};

/** The attributes of the element that shows a list or item. */
export function listDomAttrs(node: Node): Record<string, string> {
  const shown = withListStyle(node, attrsToDom(node.attrs, node.type.spec.attrs!)) as Record<string, string>;
  // Counting from 1 is what a list does anyway, so the attribute is left out.
  if (node.attrs.start === 1) delete shown.start;
  delete shown['data-todo'];
  delete shown.title;
  return shown;
}

/**
 * A list may hold other lists directly, not just inside an item, and must have at least one child.
 */
function listSpec(tag: 'ol' | 'ul', attrs: Table, rules: MarkupRule[]): KordoNodeSpec {
  return {
    role: 'list',
    content: '(li | todolist | ol | ul)+',
    group: 'section list tablecontent',
    selectable: false,
    isLinkable: true,
    attrs,
    parseVQML: rules,
    parseClipboard: rules,
    toVQML(node) {
      const written = withListStyle(node, attrsToMarkup(node.attrs, attrs)) as Record<string, string>;
      // Compares with the text "1" because it looks at the written attribute; the clipboard and
      // view forms test the node's number instead.
      if (written.start === '1') delete written.start;
      return [tag, written, 0];
    },
    toClipboard(node) {
      const shown = withListStyle(node, attrsToDom(node.attrs, node.type.spec.attrs!)) as Record<
        string,
        string
      >;
      if (node.attrs.start === 1) delete shown.start;
      return [tag, shown, 0];
    },
    toDOM: node => [tag, { ...listDomAttrs(node), ...(node.attrs.todo && { class: 'vq-todolist' }) }, 0],
  };
}

function readList(element: HTMLElement, attrs: Table): Attrs {
  const read = attrsFromMarkup(element, attrs, false);
  const { listStyleType, marginLeft } = inlineStyle(element, 'listStyleType', 'marginLeft');
  // The type attribute goes first: list-style-type fills in only where no type was read.
  if (listStyleType) read.type ??= listStyleType;
  // Replaces the whole style that was read with the margin alone. "40px" is kept as
  // margin-left:40px; while "0px" parses to 0 and "auto" to NaN, and both leave the style as it
  // was.
  if (marginLeft && Number.parseFloat(marginLeft)) read.style = `margin-left:${marginLeft};`;
  return read;
}

const reads = (attrs: Table) => (element: HTMLElement) => readList(element, attrs);

const orderedAttrs = { style: markup, start: orNumber(markup), type: markup, ...aiAttributes };
const bulletAttrs = { ...each(markup, 'style', 'type'), ...aiAttributes };
const checkAttrs = {
  todo: { ...declaredWithData, default: true },
  ...each(markup, 'style', 'type'),
  ...aiAttributes,
};

export const ol = listSpec('ol', orderedAttrs, [{ tag: 'ol', getAttrs: reads(orderedAttrs) }]);
export const ul = listSpec('ul', bulletAttrs, [{ tag: 'ul', getAttrs: reads(bulletAttrs) }]);
/**
 * Stands before the plain ul rule through priority 51, one above ProseMirror's default of 50.
 * Without that a check list could be taken for a bullet list; returning false hands a list without
 * the mark on to the ul rule.
 */
export const todolist = listSpec('ul', checkAttrs, [
  {
    tag: 'ul',
    priority: 51,
    getAttrs(element) {
      const read = readList(element, checkAttrs);
      return read.todo ? { ...read, todo: read.todo === 'true' || read.todo === '1' } : false;
    },
  },
]);

const itemAttrs: Table = {
  style: markup,
  checked: orBoolean(declaredWithData),
  value: orNumber(markup),
  backgroundColor: local,
  color: local,
};

function readItem(element: HTMLElement): Attrs {
  // Keeps three states apart: "true" gives true, another text such as "false" gives false, and a
  // missing or empty attribute gives null, an item that has no check state.
  const { checked, ...read } = attrsFromMarkup(element, itemAttrs, false);
  return { ...read, checked: checked ? checked === 'true' : null };
}

/** Stored items keep their colours; those of other pages stay behind. */
const readStoredItem = (element: HTMLElement): Attrs => ({
  ...readItem(element),
  ...inlineStyle(element, 'backgroundColor', 'color'),
});

/** The attributes of the element that shows an item. */
export const itemDomAttrs = (node: Node): Record<string, string> =>
  withListStyle(node, attrsToDom(node.attrs, node.type.spec.attrs!)) as Record<string, string>;

const shownItem = (node: Node): DOMOutputSpec => ['li', itemDomAttrs(node), 0];

/**
 * An item needs at least one paragraph, so text never stands in it directly and a nested list is a
 * sibling of the item, not its child.
 */
export const li: KordoNodeSpec = {
  role: 'item',
  hasBlockId: true,
  takesNoComment: true,
  content: 'p+',
  group: 'listitem',
  defining: true,
  selectable: false,
  isLinkable: true,
  attrs: itemAttrs,
  parseVQML: [{ tag: 'li', getAttrs: readStoredItem }],
  parseClipboard: [{ tag: 'li', getAttrs: readItem }],
  toVQML: node => ['li', withListStyle(node, attrsToMarkup(node.attrs, itemAttrs)), 0],
  toClipboard: shownItem,
  toDOM: shownItem,
};

/** A check box at the start of a paragraph. */
export const todo: KordoNodeSpec = {
  role: 'inline',
  hasBlockId: true,
  inline: true,
  atom: true,
  group: 'inline',
  draggable: false,
  selectionStyling: false,
  attrs: { checked: { default: false, vqml: true, type: 'boolean' } },
  parseVQML: [
    { tag: 'vq-todo', getAttrs: element => ({ checked: element.getAttribute('checked') === 'true' }) },
  ],
  parseClipboard: [
    {
      tag: 'span',
      // The style or data mark is required, since spans are everywhere. A checked attribute then
      // decides; without one the text does, where "[x]" is ticked and "[]", the other text
      // toClipboard writes, is not.
      getAttrs(element) {
        if (!element.getAttribute('style')?.includes('-vq-todo:') && !element.hasAttribute('data-vq-todo'))
          return false;
        const checked = element.getAttribute('checked');
        return { checked: checked ? checked === 'true' : element.textContent?.trim() === '[x]' };
      },
    },
  ],
  // Writes "true" or "false" in full, because the stored rule compares with the text "true"; null
  // becomes "false".
  toVQML: node => ['vq-todo', { checked: String(!!node.attrs.checked) }],
  toClipboard: node => [
    'span',
    { 'data-vq-todo': 'true', style: '--vq-todo: true;' },
    node.attrs.checked ? '[x]' : '[]',
  ],
  // The state is given twice, as a class for the looks and as aria-checked for assistive software.
  toDOM: node => [
    'vq-todo',
    {
      class: node.attrs.checked ? 'vq-todo-checked' : 'vq-todo-unchecked',
      role: 'checkbox',
      'aria-checked': String(!!node.attrs.checked),
      contenteditable: 'false',
    },
    // An input method would write over a box in which nothing shows.
    ['br'],
  ],
};
