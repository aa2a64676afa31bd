/*
 * Carries the formatting at the caret across an edit that would otherwise lose it. The computed
 * styles of the caret's element are compared with those of its block, and the differences are kept
 * in `editor.context.style.pendingStyles`. After the edit, elements that stand for those
 * differences are wrapped around the node or the text that the edit left. The stored value lives
 * only as long as the edit: withPendingStyles fills it first and clears it at the end, and the
 * edit may apply it itself in between.
 */
import { flattenElement, wrap } from '../dom/changeNodes';
import { isSeeminglyEmpty, zeroWidthSpace } from '../dom/emptiness';
import { isBr, isElementNode, isImg, isInlineStyleNode, isTextNode } from '../dom/nodeKinds';
import { blockAncestor, getNodeLeaves, index } from '../dom/walkNodes';
import type { DravoEditorConfig } from '../editor/DravoEditorConfig';
import type { Editor } from '../editor/Editor';
import type { StyleChange } from '../editor/EditorContext';
import { normalize } from '../range/normalize';
import { containerElement, currentRange, selectRange } from '../range/rangePoints';
import { keepingSelection, saveCursor } from '../range/saveCursor';
import { isDarkmodeEnabled } from '../store/dravoStoreSelectors';
import { prepareSize, sizeEquals } from './fontSizes';
import { highlight } from './highlight';
import { takeTypingStyle } from './typingStyle';

/** The formatting at the caret, to be kept across an edit. */
export interface PendingStyles {
  state: Record<string, boolean>;
  value: {
    fontsize?: string;
    forecolor?: string;
    fontname?: string;
    customProperties?: Record<string, string>;
  };
}

const wrappers: [state: string, tag: string][] = [
  ['bold', 'b'],
  ['italic', 'i'],
  ['underline', 'u'],
  ['strikethrough', 'strike'],
  ['subscript', 'sub'],
  ['superscript', 'sup'],
];

/**
 * Only an element strictly inside the block counts. Without a block the result is false.
 */
const isWrapped = (element: Element, selector: string, block: Element | null) => {
  const found = element.closest(selector);
  return found !== null && found !== block && Boolean(block?.contains(found));
};

/** What the text at the caret has beyond its paragraph: that goes with the paragraph by itself. */
function stylesAt(element: HTMLElement): PendingStyles {
  const block = blockAncestor(element.firstChild ?? element);
  const own = getComputedStyle(element);
  // Without a block the element is compared with itself, so weight, size, family and colour show
  // no difference.
  const around = getComputedStyle(block ?? element);
  const isBold = (style: CSSStyleDeclaration) => Number(style.fontWeight) >= 600;
  const differs = (property: 'fontSize' | 'fontFamily') =>
    own[property] === around[property] ? undefined : own[property];
  // A link's own colour is none of its text's.
  const link = element.closest<HTMLElement>('a[href]');
  // The text has the link's colour, and that isn't set on the link itself: the colour around the
  // link is taken instead, or the text written next would stay link-coloured outside the link.
  const isLinkColour = link?.parentElement && !link.style.color && getComputedStyle(link).color === own.color;
  const { color } = isLinkColour ? getComputedStyle(link.parentElement!) : own;
  // A text decoration isn't inherited as a computed value, so each ancestor below the block is
  // looked at, both for its tag and for its inline style.
  const decorated = (line: string, tags: string) => {
    for (let at: Element | null = element; at && at !== block; at = at.parentElement)
      if (at.matches(tags) || (at as HTMLElement).style.textDecoration.includes(line)) return true;
    return false;
  };
  return {
    state: {
      bold: isBold(own) && !isBold(around),
      italic: own.fontStyle === 'italic' && around.fontStyle !== 'italic',
      underline: decorated('underline', 'u, ins'),
      strikethrough: decorated('line-through', 's, strike, del'),
      subscript: isWrapped(element, 'sub', block) || own.verticalAlign === 'sub',
      superscript: isWrapped(element, 'sup', block) || own.verticalAlign === 'super',
      highlight: element !== block && highlight.regex.test(own.backgroundColor),
    },
    value: {
      fontsize: differs('fontSize'),
      forecolor: color === around.color ? undefined : color,
      fontname: differs('fontFamily'),
    },
  };
}

export function createPendingStyles(editor: Editor): void {
  const range = normalize(editor.getRange());
  // Without a range nothing is pending.
  editor.context.style.pendingStyles = range && stylesAt(containerElement(range));
}

export const hasPendingStyles = (editor: Editor): boolean => Boolean(editor.context.style.pendingStyles);

export function clearPendingStyles(editor: Editor): void {
  editor.context.style.pendingStyles = undefined;
}

type Defaults = Partial<DravoEditorConfig['defaults']> & { fontName?: string };

const usualFonts = ['normal', '-webkit-standard', '-apple-system'];

/**
 * Leaves out what the defaults or the styles in effect give already, so that no needless span is
 * made.
 */
function spanStyle({ state, value }: PendingStyles, defaults: Defaults, current?: PendingStyles) {
  const { fontsize, forecolor, fontname, customProperties } = value;
  const styles: Record<string, string> = {};
  if (state.highlight && !current?.state.highlight)
    styles['background-color'] = isDarkmodeEnabled() ? highlight.DARKMODE_COLOR : highlight.COLOR;
  if (fontsize && !sizeEquals(fontsize, defaults.fontSize) && !sizeEquals(fontsize, current?.value.fontsize))
    styles['font-size'] = prepareSize(fontsize);
  if (forecolor && forecolor !== defaults.foreColor && forecolor !== current?.value.forecolor)
    styles.color = forecolor;
  const families = (defaults.fontFamily || defaults.fontName || '').split(',').map(family => family.trim());
  // Compared in lower case: with the default "Arial, Helvetica", a pending "helvetica" writes no
  // font-family.
  const known = [...usualFonts, ...families, defaults.richTextFont ?? ''].map(family => family.toLowerCase());
  if (fontname && !known.includes(fontname.toLowerCase()) && fontname !== current?.value.fontname)
    styles['font-family'] = fontname;
  // Custom properties come last and win over a computed style of the same name. They are left out
  // where the current styles carry some.
  return current?.value.customProperties ? styles : { ...styles, ...customProperties };
}

interface InlineStyling {
  line: Node;
  style: PendingStyles;
  defaults: Defaults;
  /** What is in effect there already. */
  current?: PendingStyles;
}

const isWrappable = (node: Node) => isTextNode(node) || isImg(node) || isBr(node);

/** Wraps the line's first text in the elements that the style asks for. */
function setInlineStyles({ line, style, defaults, current }: InlineStyling): Node {
  const isLeaf = isWrappable(line);
  // A leaf outside any tree gets a span as its parent, so that there is a place to put the wrapped
  // result back.
  if (isLeaf && !line.parentNode) document.createElement('span').append(line);
  let built = isLeaf ? line : (getNodeLeaves(line).find(isWrappable) ?? line);
  const parent = built.parentNode;
  const at = index(built);
  // Each wrapper goes around the one before: bold and italic text becomes a b within an i, and the
  // span with the styles goes around both.
  for (const [state, tag] of wrappers)
    if (style.state[state] && !current?.state[state]) built = wrap(built, document.createElement(tag));
  const styles = Object.entries(spanStyle(style, defaults, current));
  if (styles.length) {
    const span = document.createElement('span');
    for (const [name, value] of styles) span.style.setProperty(name, value);
    built = wrap(built, span);
  }
  // Puts the result where the leaf was, if wrapping has left it outside the parent. Past the last
  // child, null makes this an append.
  if (parent && !parent.contains(built)) parent.insertBefore(built, parent.childNodes[at] ?? null);
  // For a line the wrappers are inside it, so the line itself is returned.
  return isLeaf ? built : line;
}

/** Wraps the node in what is pending. Another node than the given one is the outermost wrapper. */
export function applyPendingStyles(node: Node, editor: Editor): Node {
  const { pendingStyles: style } = editor.context.style;
  return style ? setInlineStyles({ line: node, style, defaults: editor.config.defaults }) : node;
}

/** Takes away formatting elements around the caret that format nothing. */
function clearInlineStylesAtRange(range: Range): Range {
  const start = range.startContainer;
  let element = isElementNode(start) ? start : start.parentElement;
  if (!element || !isInlineStyleNode(element) || !isSeeminglyEmpty(element)) return range;
  // Saved before elements are taken apart, since the range may stand in one of them.
  const saved = saveCursor(range);
  while (element && isInlineStyleNode(element) && isSeeminglyEmpty(element)) {
    // Read beforehand, as the element has no parent once it is flattened. The parent may be just
    // as empty, so the loop goes on upwards.
    const { parentElement }: HTMLElement = element;
    flattenElement(element);
    element = parentElement;
  }
  const restored = saved?.restore() ?? range;
  // An element with no content at all would have no height and no place for the caret.
  if (element && !element.firstChild) element.append(document.createElement('br'));
  return restored;
}

interface Edit {
  result?: unknown;
  /** Carries the styles afterwards. */
  node?: Node | null;
  styleOverride?: StyleChange;
  dontApplyStyles?: boolean;
}

/** Runs an edit that keeps the formatting at the caret for what is written next. */
export function withPendingStyles(
  editor: Editor,
  edit: (range: Range) => Edit | undefined,
  { delayClearStyles = false } = {},
): unknown {
  // Comes before anything that sets the caret, because the browser then forgets what was chosen
  // for typing.
  const restoreTypingStyle = takeTypingStyle();
  // Must precede the clearing below, which takes away the very elements that the styles are read
  // from.
  createPendingStyles(editor);
  if (!editor.getRange()) editor.placeCursorAtEnd();
  let range = editor.getRange()!;
  if (!delayClearStyles) range = selectRange(clearInlineStylesAtRange(normalize(range)));
  const { result = false, node, styleOverride, dontApplyStyles } = edit(range) ?? {};
  let target = node ?? editor.getRange()?.startContainer;
  const after = editor.getRange();
  // The delayed clearing is done only if the edit left the caret at the very start of the target.
  if (delayClearStyles && after?.collapsed && after.startOffset === 0 && after.startContainer === target)
    target = selectRange(clearInlineStylesAtRange(after)).startContainer;
  if (!dontApplyStyles && target) {
    const caret = currentRange();
    // Text is split only if the edit named no node and the caret was collapsed before and after. A
    // lone zero-width space is wrapped whole.
    const splits =
      !node && isTextNode(target) && target.data !== zeroWidthSpace && range.collapsed && caret?.collapsed;
    if (splits && caret.startContainer === target) {
      // With "abcd" and the caret at 2, "cd" becomes the target and "ab" stays out of the
      // wrappers.
      target = (target as Text).splitText(caret.startOffset);
      editor.select(target, 0);
    }
    const styled: Node = target;
    keepingSelection(editor.getRange(), () => applyPendingStyles(styled, editor));
    clearPendingStyles(editor);
    const settled = normalize(editor.getRange());
    if (settled) selectRange(settled);
  }
  // Also reached when the styles weren't applied, so that none are left over for a later edit.
  clearPendingStyles(editor);
  // Comes after the last setting of the caret, which would drop the typing style again.
  restoreTypingStyle();
  editor.dispatchStyleChange(styleOverride);
  return result;
}
