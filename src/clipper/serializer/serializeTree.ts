import { sourceRuns } from '../../common/trust/addresses';
import {
  attributes,
  closest,
  computedStyleOf,
  contains,
  documentOf,
  getAttribute,
  isElement,
  nodeName,
  nodeType,
  nodeValue,
  parentNode,
  previousSibling,
  queryFirst,
  shownChildren,
  textContent,
} from '../page/dom';
import { liesBehindAnother } from '../utils/waitingPicture';
import { pictureAddress, transformAttribute } from './attributeText';
import type { StyleMap } from './cascade';
import { escapeAttr, escapeHTML } from './escape';
import { isFontIcon } from './fontIcon';
import { clippingProperties, formulaPart, isDrawnFormula, isHeardFormula, isNoFormulaPart } from './formula';
import {
  addPicEmbeddedYoutubeVideo,
  type FrameData,
  frameEntry,
  pageAddress,
  serializeIframe,
  serializePictureToCome,
  serializeYoutubeVideo,
  specifyImgDims,
} from './frameMarkup';
import { isHeadingsButton } from './headingsButton';
import { isLineNumber } from './lineNumbers';
import { isListOfSigns } from './listOfSigns';
import { keepLooksOfName } from './looksOfName';
import { resolveStyle, type StyleContext, type StyleResolution, shownFor } from './resolveStyle';
import { keepsPlace, outsideRange, textInRange } from './selectedPart';
import { isOnlyHeard, nameOfDrawing } from './signs';
import { styleAttribute } from './styleText';
import { taskBox } from './taskBox';
import { hidesTexts, isHeard, lengthOf } from './unseen';
import { attributeAllowed, isWithinLine, nodeAllowed, transformNode } from './vocabulary';
import { WordGaps } from './WordGaps';

export interface TreeContext extends StyleContext {
  range?: Range | null;
  keepStyle: boolean;
  frameData?: FrameData;
  window: Window;
}

interface Frame {
  element: Element;
  children: ArrayLike<Node>;
  /** The next child to visit, the one before it, and what followed that. */
  i: number;
  last?: Node;
  following?: Node;
  /** What follows the children: generated content, and the end tag if the element has tags. */
  end: string;
  /** Texts before and behind the end belong to one line. */
  isWithinLine: boolean;
  /** The clip has a line for it. */
  isLine: boolean;
  /** The page shows none of its texts. */
  hidesTexts: boolean;
}

/**
 * The page may add and drop children in a pause: the walk goes on behind the last one, or where it was. Where the
 * page has put boxes around them, the rest is looked for from the start.
 */
function nextChild(frame: Frame): Node | undefined {
  const { element, children, last, following } = frame;
  if (last && children[frame.i - 1] !== last) {
    const now = Array.from(children);
    const place = now.includes(last) ? now.indexOf(last) + 1 : now.indexOf(following as Node);
    if (place >= 0) frame.i = place;
    else if (contains(element, last)) frame.i = 0;
  }
  frame.last = children[frame.i++];
  frame.following = children[frame.i];
  return frame.last;
}

/** The clipper's own panels, and the box of the further pages. */
const clipperPanels = new Set([
  'corvantaClipperResult',
  'corvantaAuthTools',
  'corvantaFilingTools',
  'corvantaGlobalTools',
  'corvantaUserTools',
  'corvantaShareTools',
  'corvantaEmailSharing',
  'corvantaOptionsPage',
  'corvantaLuzentaArticle',
  'corvantaLuzentaNextContainer',
]);

const highlightStyle = ' style="x-corvanta:highlighted;background-color:#F6EE96;"';

/** A definition list holds terms and definitions only: another child would end it for the clip's reader. */
function checkValidDlChild(element: Element, name: string): boolean {
  const parent = parentNode(element);
  return !parent || nodeName(parent).toUpperCase() !== 'DL' || name === 'dd' || name === 'dt';
}

/** A video is written as its picture; only its texts stand for it. */
const childrenAllowed = (element: Element) => nodeName(element).toUpperCase() !== 'VIDEO';

/** They hold only what a browser that doesn't know them would show. */
const holdsNoContent = (element: Element) => /^(?:iframe|audio)$/i.test(nodeName(element));

const groupsDefinitions = (element: Element) => queryFirst(element, ':scope > dt, :scope > dd') !== null;

const saysSomething = (element: Element) =>
  Boolean(textContent(element)?.trim()) || queryFirst(element, 'img') !== null;

/** A picture of what the element shows, for those without a source of their own. */
function pictureSource(element: Element, shown: Element): string | undefined {
  const name = nodeName(element).toUpperCase();
  if (name === 'IMG' && getAttribute(element, 'src') === null) return pictureAddress(element, shown);
  if (name === 'VIDEO') {
    // An empty address is that of the page.
    const poster = getAttribute(element, 'poster')?.trim() ? (element as HTMLVideoElement).poster : '';
    return sourceRuns(poster) ? undefined : poster;
  }
  if (name !== 'CANVAS') return;
  try {
    return (shown as HTMLCanvasElement).toDataURL('image/png');
  } catch {
    // Its content came from another origin.
    return;
  }
}

/** Of a drawing, what stands in it to describe it, or to be drawn elsewhere. */
const undrawn = new Set(['desc', 'metadata', 'defs', 'symbol', 'marker', 'pattern']);

const isUndrawn = (element: Element) =>
  undrawn.has(nodeName(element)) && element.namespaceURI === 'http://www.w3.org/2000/svg';

/**
 * Browsers themselves hide these: the one has no box, though its link works, and the other stands for
 * readers that don't set readings above their words, as the clip's.
 */
const hiddenByBrowsers = /^(?:area|rp)$/i;

/** The clip sets readings behind their words, where they need brackets. Many pages leave them to the browser. */
function lacksBrackets(element: Element): boolean {
  const parent = parentNode(element);
  return /^rt$/i.test(nodeName(element)) && isElement(parent) && !queryFirst(parent, ':scope > rp');
}

/** Between the lines of code that is laid out in boxes: the clip would have an empty line there. */
function isUnseenBreak(text: Node): boolean {
  if (nodeValue(text)?.trim() || !closest(parentNode(text) as Element, 'pre')) return false;
  const place = documentOf(text).createRange();
  place.selectNode(text);
  return place.getClientRects().length === 0;
}

/** What the page hides is no part of the clip; for the root only its own attribute counts. */
function isHidden(element: Element, { map }: StyleResolution, isRoot: boolean): boolean {
  if (!map) return false;
  if (hiddenByBrowsers.test(nodeName(element))) {
    map.delete('display');
    return false;
  }
  const display = map.get('display');
  const declared = display !== undefined && /^none\b/i.test(display.value);
  // Nothing is computed for an element outside the page.
  const shown = isRoot ? '' : computedStyleOf(element).display;
  if (!shown) return declared;
  // What the page shows is clipped, whatever the rules add up to here.
  if (declared && display) display.value = shown;
  return shown === 'none' || isOnlyHeard(element);
}

/**
 * Writes the clip markup of a tree, one element per step. The walk keeps its own stack and reads the
 * live document, so it can pause between any two steps.
 */
export function* serializeTree(context: TreeContext): Generator<void, string> {
  const { element: root, range, keepStyle, frameData } = context;
  const address = pageAddress(context.window);
  const shown = <T extends Node>(node: T) => shownFor(node, context);
  let text = '';
  const stack: Frame[] = [];
  const visited = new WeakSet<Node>();
  const gaps = new WordGaps();
  const whole = lengthOf(root);
  let lastLine: Element | undefined;

  const hidesTextsOf = (element: Element, map: StyleMap | undefined): boolean => {
    const isWithinHidden = stack[stack.length - 1]?.hidesTexts ?? false;
    return map ? hidesTexts(element, map, isWithinHidden, whole) : isWithinHidden;
  };

  /** Applies the rules of a first visit: the element is dropped, replaced, or opened for its children. */
  const open = (element: Element): void => {
    if (!range || !outsideRange(element, range)) text += taskBox(shown(element));
    const formula = formulaPart(element);
    const name = formula?.name ?? transformNode(element);
    if (!nodeAllowed(name) || isUndrawn(element) || isNoFormulaPart(element) || liesBehindAnother(element))
      return;
    if (isLineNumber(shown(element)) || isHeadingsButton(shown(element))) return;
    if (isFontIcon(shown(element)) || isListOfSigns(element)) return;
    const isRoot = element === root;
    const isStray = !isRoot && !checkValidDlChild(element, name);
    if (isStray) {
      // Lists may group their terms; the group has no tag in the clip.
      if (groupsDefinitions(element)) {
        const isShown = !keepStyle || computedStyleOf(element).display !== 'none';
        if (isShown)
          stack.push({
            element,
            children: shownChildren(element),
            i: 0,
            end: '',
            isWithinLine: false,
            isLine: false,
            hidesTexts: hidesTextsOf(element, keepStyle ? resolveStyle(element, context).map : undefined),
          });
        return;
      }
      if (!saysSomething(element)) {
        console.warn(`discarding invalid DL child "${nodeName(element)}"`);
        return;
      }
    }
    const [outerStart, outerEnd] = isStray ? ['<dd>', '</dd>'] : ['', ''];
    if (range && outsideRange(element, range)) {
      if (keepsPlace(element, range)) text += '<td></td>'.repeat((element as HTMLTableCellElement).colSpan);
      return;
    }
    if (clipperPanels.has(getAttribute(element, 'id') ?? '')) return;

    const standIn = serializeYoutubeVideo(element, address) || serializePictureToCome(element);
    if (standIn) {
      text += outerStart + standIn + outerEnd;
      return;
    }
    const tag = nodeName(element).toUpperCase();
    const entry = tag === 'IFRAME' ? frameEntry(element, frameData) : undefined;
    if (entry) {
      const { map } = resolveStyle(element, context);
      if (!map) throw new Error('The style of a frame could not be resolved');
      text += outerStart + serializeIframe(element, entry, map) + outerEnd;
      return;
    }

    let style: StyleResolution = {};
    if (tag === 'HIGHLIGHT') {
      style = { style: highlightStyle };
    } else if (keepStyle) {
      addPicEmbeddedYoutubeVideo(element);
      style = resolveStyle(element, context);
      if (isHidden(element, style, isRoot) || isDrawnFormula(shown(element))) return;
      if (isHeardFormula(shown(element)) || isHeard(element))
        for (const property of clippingProperties) style.map?.delete(property);
      if (name === 'span' && style.map && !isRoot) keepLooksOfName(shown(element), style.map);
    }
    const around = lacksBrackets(element) ? { before: '(', after: ')' } : formula;
    if (around)
      style = {
        ...style,
        before: around.before + (style.before ?? ''),
        after: (style.after ?? '') + around.after,
      };

    text += `${escapeHTML(nameOfDrawing(shown(element)))}${outerStart}<${name}`;
    const picture = pictureSource(element, shown(element));
    if (picture) text += ` src="${escapeAttr(picture)}"`;
    for (const attribute of Array.from(attributes(element))) {
      if (!attributeAllowed(name, attribute.name)) continue;
      if ((tag === 'VIDEO' || tag === 'CANVAS') && attribute.name.toLowerCase() === 'src') continue;
      text += ` ${transformAttribute(element, attribute, shown(element))}`;
    }
    if (tag === 'IMG')
      text += specifyImgDims(element as HTMLImageElement, shown(element as HTMLImageElement));
    if (name !== 'map') text += style.map ? styleAttribute(style.map) : (style.style ?? '');
    text += `>${style.before ?? ''}`;
    const isInLine = isWithinLine(name) && !formula;
    if (style.before || !isInLine) gaps.forget();
    stack.push({
      element,
      hidesTexts: hidesTextsOf(element, style.map),
      children: holdsNoContent(element) ? [] : shownChildren(element),
      i: 0,
      end: `${style.after ?? ''}</${name}>${outerEnd}`,
      isWithinLine: !style.after && isInLine,
      isLine:
        /^(?:div|p)$/.test(name) || /^(?:block|flex|grid)\b/.test(style.map?.get('display')?.value ?? ''),
    });
  };

  open(root);
  yield;
  while (stack.length > 0) {
    const top = stack[stack.length - 1];
    const child = nextChild(top);
    if (!child) {
      text += top.end;
      if (!top.isWithinLine) gaps.forget();
      lastLine = top.isLine ? top.element : undefined;
      stack.pop();
      continue;
    }
    if (visited.has(child)) continue;
    visited.add(child);
    if (nodeType(child) === 3) {
      if (top.hidesTexts || (lastLine === previousSibling(child) && isUnseenBreak(shown(child)))) continue;
      const part = textInRange(child, range);
      if (keepStyle && part) text += gaps.before(shown(child));
      text += escapeHTML(part);
    } else if (nodeType(child) === 1 && childrenAllowed(top.element)) {
      open(child as Element);
      yield;
    }
  }
  return text;
}
