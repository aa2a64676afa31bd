/*
 * Defines the paragraph node and the style helpers around it. Reading decides first whether an
 * element is a paragraph at all, since one that holds blocks is refused so that its children are
 * read instead, and then turns inline styles into attributes and the left margin into a number of
 * indent steps. Writing reverses this in two ways: the view indents by padding with its own step,
 * while notes and the clipboard get a single left margin. paragraphStyle serves both, and
 * storedStyle builds on it by merging padding into margin.
 */
import type { Node } from 'prosemirror-model';
import { getEditorInstance } from '../../editor/editorInstance';
import { attrsFromMarkup, attrsToDom, attrsToMarkup } from '../../vqml/attrCodec';
import { getStyleProperty } from '../../vqml/styles';
import { markupIndentStep, maxIndent, viewIndentStep } from '../editorConstants';
import { markerKind } from '../markerGroupFinder';
import type { Attrs, KordoNodeSpec, MarkupRule } from '../specTypes';
import { aiAttributes, declaredWithData, each, local, markup, orBoolean, orNumber } from './attributes';
import { inlineStyle, withDeclarations } from './styleText';

/**
 * The formatting attributes are filled from the inline style, not from attributes of the same
 * names. tagName goes into the output as the element's name, hence the limit to div and p.
 */
const attrs: KordoNodeSpec['attrs'] = {
  style: markup,
  paragraph: orBoolean(declaredWithData),
  ...each(
    local,
    'backgroundColor',
    'color',
    'marginTop',
    'marginBottom',
    'marginLeft',
    'borderTop',
    'borderBottom',
    'textAlign',
    'textAlignLast',
  ),
  indent: { default: 0 },
  tagName: { default: 'div', allows: name => name === 'div' || name === 'p' },
  summary: orBoolean(declaredWithData),
  ychange: local,
  lineHeight: orNumber({ default: '' }),
  ...aiAttributes,
};

const blockElements =
  'address,blockquote,canvas,dd,div,dl,dt,fieldset,figcaption,figure,footer,form,h1,h2,h3,h4,h5,h6,header,' +
  'hgroup,hr,li,main,nav,noscript,ol,output,p,pre,section,table,tfoot,todolist,ul,video';

const isInline = (element: Element) => (element as HTMLElement).style?.display === 'inline';

/** Blocks inside make an element a container, whose children are read instead. */
function holdsBlocks(element: HTMLElement): boolean {
  // Cheap way out for an element with text alone, which spares the selector search.
  if (!element.firstElementChild) return false;
  const first = element.querySelector(blockElements);
  if (!first || isInline(element)) return false;
  // The first block is tested by itself, so the full search runs only when that one is displayed
  // inline. A single block that is not inline is enough to make a container.
  return !isInline(first) || Array.from(element.querySelectorAll(blockElements)).some(e => !isInline(e));
}

/**
 * Rounds up, so one pixel over a full step counts as the next step, and keeps the result between 0
 * and maxIndent. An unreadable length arrives as NaN, passes through min and max, and is turned
 * into 0 at the end.
 */
const indentOf = (pixels: number) =>
  Math.max(0, Math.min(maxIndent, Math.ceil(pixels / markupIndentStep))) || 0;

/** The whole style of most paragraphs. */
const unindented = 'margin-left:0px;';

function readParagraph(element: HTMLElement, keepLineHeight: boolean): Attrs | false | null {
  if (holdsBlocks(element)) return false;
  const styleText = element.getAttribute('style') ?? '';
  // Nothing but text: the paragraph shares the attributes that all such have.
  const isBare = element.attributes.length === (styleText === unindented ? 1 : 0);
  // Null makes ProseMirror use the defaults, which are right for a div. A bare p has to go on,
  // because its tagName differs from the default.
  if (isBare && element.localName === 'div') return null;
  // Refused here so that it does not become an ordinary paragraph.
  if (element.dataset.codeblock === 'true' || styleText.includes('-vq-codeblock')) return false;

  const result = attrsFromMarkup(element, attrs!, false);
  const name = element.localName;
  result.tagName = name === 'p' ? 'p' : 'div';
  result.indent = 0;
  // The tags named here are indented or centred without any style, so they go through this branch
  // even when bare.
  if (
    (styleText && styleText !== unindented) ||
    name === 'blockquote' ||
    name === 'center' ||
    name === 'dd'
  ) {
    const style = inlineStyle(
      element,
      'backgroundColor',
      'color',
      'marginTop',
      'marginBottom',
      'marginLeft',
      'textAlign',
      'textAlignLast',
      'borderTop',
      'borderBottom',
    );
    Object.assign(result, style);
    // Line height is taken over from stored notes but not from pasted pages.
    if (keepLineHeight && element.style.lineHeight) result.lineHeight = element.style.lineHeight;
    // Padding counts when there is no margin; "auto" or an empty text ends as indent 0.
    result.indent = indentOf(Number.parseInt(style.marginLeft ?? element.style.paddingLeft, 10));
    if (name === 'blockquote') {
      // The usual margins of a blockquote are filled in only where the element gives none.
      result.marginTop ??= '1em';
      result.marginBottom ??= '1em';
    }
    // Comes after the indent is worked out, so this default of 40px remains a margin and does not
    // turn into an indent step.
    if (name === 'blockquote' || name === 'dd') result.marginLeft ??= '40px';
    if (name === 'center') result.textAlign ??= 'center';
    // Once the margin is expressed as indent it must go, or the distance would be held twice. A
    // zero margin says nothing and goes too, while a negative one such as -10px gives indent 0 and
    // stays.
    if (result.indent > 0 || Number.parseFloat(result.marginLeft) === 0) result.marginLeft = null;
  }
  // Still text at this point: "true" becomes true and forces the p tag even on a div, another text
  // becomes false, and a missing value is left alone.
  if (result.paragraph) {
    result.paragraph = result.paragraph === 'true';
    if (result.paragraph) result.tagName = 'p';
  }
  if (result.summary === 'true') result.summary = true;
  return result;
}

/** The paragraph's formatting as style text, indented by padding. */
function paragraphStyle({ attrs }: Node, style: string | undefined, step: number): string | undefined {
  // The style may already have a margin. Padding is added only when the indent differs from the
  // steps that margin amounts to, so an indent it already shows is not added again.
  const margin = Number.parseInt(getStyleProperty(style, 'margin-left') ?? '', 10) || 0;
  const { indent, textAlign, textAlignLast } = attrs;
  const declarations: Record<string, string | null> = {};
  if (indent !== Math.ceil(margin / markupIndentStep)) declarations['padding-left'] = `${indent * step}px`;
  if (attrs.borderTop) declarations['border-top'] = attrs.borderTop;
  if (attrs.borderBottom) declarations['border-bottom'] = attrs.borderBottom;
  // Left is the normal alignment and is passed as null instead of being written out.
  if (textAlign) declarations['text-align'] = textAlign === 'left' ? null : textAlign;
  if (textAlignLast) declarations['text-align-last'] = textAlignLast === 'left' ? null : textAlignLast;
  if (attrs.lineHeight) declarations['line-height'] = attrs.lineHeight;
  declarations['background-color'] = attrs.backgroundColor;
  declarations.color = attrs.color;
  return withDeclarations(style, declarations);
}

/** Stored indentation is the left margin, as every client of the service reads and changes it. */
function storedStyle(node: Node, style: string | undefined): string | undefined {
  const text = paragraphStyle(node, style, markupIndentStep);
  // With no formatting at all the paragraph gets the exact text that readParagraph recognises as
  // bare.
  if (!text) return unindented;
  const pixels = (name: string) => Number.parseInt(getStyleProperty(text, name) ?? '', 10) || 0;
  // Both distances become one: a margin of 10px and a padding of 48px are written as margin-left
  // 58px, and the padding is withdrawn.
  const margin = pixels('margin-left') + pixels('padding-left');
  return withDeclarations(text, { 'padding-left': null, 'margin-left': `${margin}px` });
}

/** An empty line holds a line break: without one, other editors have no room for the caret there. */
export const lineContent = (node: Node) => (node.childCount ? 0 : ['br']) as 0;

/** Marked passages of a book keep their group only where they are, and while they are moved. */
const copiesSummary = (node: Node): boolean => !!getEditorInstance()?.view?.dragging || !markerKind(node);

/** The attributes of the element that shows a paragraph. */
export function paragraphDomAttrs(node: Node): Record<string, string> {
  // The attributes named here are taken out because the style or the tag name expresses them;
  // otherwise they would appear on the element as well.
  const { tagName, textAlign, textAlignLast, indent, borderTop, borderBottom, ...shown } = attrsToDom(
    node.attrs,
    node.type.spec.attrs!,
  );
  // Uses the view's step, so the width on screen may differ from the stored one while the indent
  // number is the same.
  const style = paragraphStyle(node, shown.style, viewIndentStep);
  if (style) shown.style = style;
  else delete shown.style;
  return shown;
}

const paragraphTags = 'div,p,address,blockquote,center,dd,dt,caption,pre';

/** A line break ends the paragraph it stands in; alone in its parent it only keeps an empty one open. */
const lineBreak: MarkupRule = {
  tag: 'br',
  // A break with siblings yields a p paragraph of its own. One that is the sole child is refused,
  // as its parent already makes the paragraph and a second would appear.
  getAttrs: element => (element.parentNode?.childNodes.length === 1 ? false : { tagName: 'p' }),
};

const rules = (keepLineHeight: boolean): MarkupRule[] => [
  {
    tag: paragraphTags,
    preserveWhitespace: 'full',
    // Whitespace is preserved in full, so runs of spaces and line ends in the text survive
    // reading.
    getAttrs: element => readParagraph(element, keepLineHeight),
  },
  lineBreak,
];

export const p: KordoNodeSpec = {
  role: 'line',
  content: 'inline*',
  marks: '_',
  group: 'section tablecontent',
  code: true,
  selectable: false,
  isLinkable: true,
  attrs,
  parseVQML: rules(true),
  parseClipboard: rules(false),
  toVQML(node) {
    // Of the markup attributes just the style is used, so what a stored paragraph keeps has to be
    // in its style or its tag name.
    const { style } = attrsToMarkup(node.attrs, attrs!);
    return [node.attrs.tagName, { style: storedStyle(node, style) }, lineContent(node)];
  },
  toClipboard(node) {
    const shown: Record<string, string | undefined> = attrsToDom(node.attrs, node.type.spec.attrs!);
    // These are dropped because style or tag already carries them, except aiBlockId, which a copy
    // does not take along.
    for (const name of ['tagName', 'textAlign', 'textAlignLast', 'indent', 'aiBlockId']) delete shown[name];
    // The summary mark goes along while something is dragged in the view, or when markerKind finds
    // no group for the paragraph.
    if (!copiesSummary(node)) delete shown['data-summary'];
    shown.style = storedStyle(node, shown.style);
    // Encrypted text that one has opened is a block there, at which a `p` would end.
    const isOpen = node.children.some(({ attrs }) => attrs.revealed);
    // Revealed is an attribute of encrypted text, so the other children do not affect the choice
    // of tag.
    return [isOpen ? 'div' : node.attrs.tagName, shown, lineContent(node)];
  },
  // Leaves an empty paragraph without a br of its own, since ProseMirror's view adds the one the
  // caret needs.
  toDOM: node => [node.attrs.tagName, paragraphDomAttrs(node), 0],
};
