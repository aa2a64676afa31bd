import {
  attributes,
  childNodes,
  computedStyleOf,
  getAttribute,
  nodeName,
  nodeType,
  nodeValue,
  parentNode,
  queryAll,
  queryFirst,
} from '../page/dom';
import { escapeXML } from '../utils/escaping';
import { type Inline, pictureAddress, transformAttribute } from './attributeText';
import {
  addPicEmbeddedYoutubeVideo,
  type FrameData,
  frameEntry,
  pageAddress,
  serializeIframe,
  serializeYoutubeVideo,
  specifyImgDims,
} from './frameMarkup';
import { imageData } from './imageData';
import { lateSource } from './lateSource';
import { RuleIndex } from './RuleIndex';
import { resolveStyle, type StyleContext, type StyleResolution, writeStyle } from './resolveStyle';
import { attributeAllowed, nodeAllowed, transformNode } from './vocabulary';

export interface TreeContext extends StyleContext {
  range?: Range | null;
  keepStyle: boolean;
  frameData?: FrameData;
  window: Window;
  /** What the page hides is written, too. */
  showHidden?: boolean;
  /** From then on no more elements are opened: the walk only closes what is open. */
  deadline?: number;
}

interface Frame {
  element: Element;
  /** Empty for an element that is written without tags. */
  name: string;
  /** The next child to visit. */
  i: number;
  /** Generated content that follows the children. */
  after: string;
  /** The rules for the children: a component's own tree has its own. */
  scope: Scope;
}

interface Scope {
  context: TreeContext;
  /** The scope around a component, to which what it takes into its slots belongs. */
  outer?: Scope;
}

/** What the page shows inside an element: a component has a tree of its own, with slots for its children. */
function shownChildren(element: Element): ArrayLike<Node> {
  const { shadowRoot } = element;
  if (shadowRoot instanceof ShadowRoot) return shadowRoot.childNodes;
  const assigned = element instanceof HTMLSlotElement ? element.assignedNodes() : [];
  return assigned.length > 0 ? assigned : childNodes(element);
}

function scopeOfChildren(element: Element, scope: Scope): Scope {
  const { shadowRoot } = element;
  if (shadowRoot instanceof ShadowRoot) {
    return { context: { ...scope.context, rules: new RuleIndex(shadowRoot) }, outer: scope };
  }
  const takesIn = scope.outer && element instanceof HTMLSlotElement && element.assignedNodes().length > 0;
  return takesIn ? (scope.outer as Scope) : scope;
}

/** The clipper's own panels. */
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
]);

const highlightStyle = ' style="x-corvanta:highlighted;background-color:#F6EE96;"';

/** A definition list holds terms and definitions only: another child would end it for the clip's reader. */
function checkValidDlChild(element: Element, name: string): boolean {
  const parent = parentNode(element);
  return !parent || nodeName(parent).toUpperCase() !== 'DL' || name === 'dd' || name === 'dt';
}

/** A video is written as its picture; only its texts stand for it. */
const childrenAllowed = (element: Element) => nodeName(element).toUpperCase() !== 'VIDEO';

const groupsDefinitions = (element: Element) => queryFirst(element, ':scope > dt, :scope > dd') !== null;

function outsideRange(element: Element, range: Range): boolean {
  if (element !== range.commonAncestorContainer && !range.intersectsNode(element)) return true;
  // A triple click ends in the next paragraph, at its start.
  return element === range.endContainer && range.endOffset === 0;
}

function textInRange(node: Node, range: Range | null | undefined): string {
  const text = nodeValue(node) ?? '';
  if (!range) return text;
  if (!range.intersectsNode(node)) return '';
  const start = node === range.startContainer ? range.startOffset : 0;
  return node === range.endContainer ? text.slice(start, range.endOffset) : text.slice(start);
}

/** A picture of what the element shows, for those without a source of their own. */
function pictureSource(element: Element, inline: Inline): string | undefined {
  const name = nodeName(element).toUpperCase();
  if (name === 'IMG' && getAttribute(element, 'src') === null) return pictureAddress(element, inline);
  if (name === 'VIDEO') return (element as HTMLVideoElement).poster || undefined;
  if (name !== 'CANVAS') return;
  try {
    return (element as HTMLCanvasElement).toDataURL('image/png');
  } catch {
    // Its content came from another origin.
    return;
  }
}

/** Writing out a picture larger than this holds up the page for longer than fetching it again would take. */
const mostPixels = 1_500_000;

/** Drawn at the size that the page gives it, a picture that the page crops would come out squeezed. */
const isCropped = (element: Element) => !['fill', ''].includes(computedStyleOf(element).objectFit);

/** What the page hides is no part of the clip; for the root only its own attribute counts. */
function isHidden(element: Element, { map }: StyleResolution, isRoot: boolean): boolean {
  if (!map) return false;
  const display = map.get('display');
  const declared = display !== undefined && /^none\b/i.test(display.value);
  if (declared && isRoot && /^(?:body|html)$/i.test(nodeName(element))) {
    // Some pages hide themselves until their scripts have run.
    map.delete('display');
    return false;
  }
  // Nothing is computed for an element outside the page.
  const shown = isRoot ? '' : computedStyleOf(element).display;
  if (!shown) return declared;
  // What the page shows is clipped, whatever the rules add up to here.
  if (declared && display) display.value = shown;
  return shown === 'none';
}

/**
 * Writes the clip markup of a tree, one element per step. The walk keeps its own stack and reads the
 * live document, so it can pause between any two steps.
 */
export function* serializeTree(context: TreeContext): Generator<void, string> {
  const { element: root, range, keepStyle, frameData, deadline = Number.POSITIVE_INFINITY } = context;
  const address = pageAddress(context.window);
  const inline: Inline = (element, source) => {
    const { width, height, naturalWidth, naturalHeight } = element as HTMLImageElement;
    const natural = isCropped(element);
    const pixels = natural ? naturalWidth * naturalHeight : width * height;
    return pixels > mostPixels ? source : imageData(element, source, natural, context.window);
  };
  // A page may grow faster than it is read; what it adds beyond this is left out.
  let left = 2 * queryAll(root, '*').length + 10_000;
  let text = '';
  const stack: Frame[] = [];

  /** Applies the rules of a first visit: the element is dropped, replaced, or opened for its children. */
  const open = (element: Element, scope: Scope): void => {
    const { context } = scope;
    const name = transformNode(element);
    if (!nodeAllowed(name)) return;
    const isRoot = element === root;
    if (!isRoot && !checkValidDlChild(element, name)) {
      // Lists may group their terms; the group has no tag in the clip.
      if (groupsDefinitions(element)) {
        const isShown = !keepStyle || context.showHidden || computedStyleOf(element).display !== 'none';
        if (isShown) stack.push({ element, name: '', i: 0, after: '', scope });
      } else console.warn(`discarding invalid DL child "${nodeName(element)}"`);
      return;
    }
    if (range && outsideRange(element, range)) return;
    if (clipperPanels.has(getAttribute(element, 'id') ?? '')) return;

    const player = serializeYoutubeVideo(element, address);
    if (player) {
      text += player;
      return;
    }
    const tag = nodeName(element).toUpperCase();
    const entry = tag === 'IFRAME' ? frameEntry(element, frameData) : undefined;
    if (entry) {
      const { map } = resolveStyle(element, context);
      if (!map) throw new Error('The style of a frame could not be resolved');
      text += serializeIframe(element, entry, map);
      return;
    }

    let style: StyleResolution = {};
    if (tag === 'HIGHLIGHT') {
      style = { style: highlightStyle };
    } else if (keepStyle) {
      addPicEmbeddedYoutubeVideo(element);
      style = resolveStyle(element, context);
      if (isHidden(element, style, isRoot)) {
        if (!context.showHidden) return;
        style.map?.delete('display');
      }
    }

    text += `<${name}`;
    // The size of a placeholder would squeeze the picture that it stands for.
    if (tag === 'IMG' && !lateSource(element)) specifyImgDims(element);
    const picture = pictureSource(element, inline);
    if (picture) text += ` src="${escapeXML(picture)}"`;
    for (const attribute of Array.from(attributes(element))) {
      if (!attributeAllowed(name, attribute.name)) continue;
      if ((tag === 'VIDEO' || tag === 'CANVAS') && attribute.name.toLowerCase() === 'src') continue;
      text += ` ${transformAttribute(element, attribute, inline)}`;
    }
    if (name !== 'map') text += style.map ? writeStyle(style.map) : (style.style ?? '');
    text += `>${style.before ?? ''}`;
    stack.push({ element, name, i: 0, after: style.after ?? '', scope: scopeOfChildren(element, scope) });
  };

  open(root, { context });
  yield;
  while (stack.length > 0) {
    const top = stack[stack.length - 1];
    const child =
      left > 0 && performance.now() < deadline
        ? (shownChildren(top.element)[top.i] as Node | undefined)
        : undefined;
    if (!child) {
      if (top.name) text += `${top.after}</${top.name}>`;
      stack.pop();
      continue;
    }
    top.i++;
    if (nodeType(child) === 3) {
      text += escapeXML(textInRange(child, range));
    } else if (nodeType(child) === 1 && childrenAllowed(top.element)) {
      left--;
      open(child as Element, top.scope);
      yield;
    }
  }
  return text;
}
