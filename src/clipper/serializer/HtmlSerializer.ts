import type { TextResourceResponse } from '../page/clipperWindow';
import { clipperWindow } from '../page/clipperWindow';
import {
  addressOf,
  bodyOf,
  computedStyleOf,
  getAttribute,
  isElement,
  nodeName,
  outerNode,
  queryFirst,
  windowOf,
} from '../page/dom';
import type { PageInfo } from '../pageInfo/PageInfo';
import { Counters } from './Counters';
import type { StyleMap } from './cascade';
import type { FrameData } from './frameMarkup';
import { imageData } from './imageData';
import { PageRules } from './PageRules';
import { resolveStyle } from './resolveStyle';
import { StyleSheetCollection } from './StyleSheetCollection';
import { serializeTree, type TreeContext } from './serializeTree';
import { strippableProperties } from './strippableProperties';
import { styleAttribute } from './styleText';
import { nodeAllowed, transformNode } from './vocabulary';

/** Receives the clip markup, or null and what ended the clip. */
export type ClipCallback = (str: string | null, error?: unknown) => void;

const delayBeforeWalk = 300;
const batchSteps = 500;
const pauseBetweenBatches = 25;
const outermostStyle = 'font-size: 16px';

/** What old attributes say of the text inside an element, and the properties that say it in the clip. */
const inheritedAttributes: [attribute: string, property: string, elements?: RegExp][] = [
  ['dir', 'direction'],
  ['color', 'color', /^font$/i],
  ['size', 'font-size', /^font$/i],
  ['face', 'font-family', /^font$/i],
];

/** An ancestor is written without its attributes, but the clip inherits what they say. */
function addAttributeLooks(element: Element, map: StyleMap): void {
  for (const [attribute, property, elements] of inheritedAttributes) {
    if (getAttribute(element, attribute) === null || (elements && !elements.test(nodeName(element))))
      continue;
    map.set(property, { value: computedStyleOf(element).getPropertyValue(property) });
  }
}

/** Wraps the clip in its ancestors, which carry the fonts and colours that it inherits. */
function restoreAncestors(str: string, context: TreeContext): string {
  let front = '';
  let back = '';
  for (let current = outerNode(context.element); current; current = outerNode(current)) {
    if (!isElement(current)) continue;
    const name = transformNode(current);
    if (!nodeAllowed(name)) continue;
    const { map } = resolveStyle(current, context, strippableProperties);
    if (map) addAttributeLooks(current, map);
    front = `<${name}${map ? styleAttribute(map) : ''}>${front}`;
    back += `</${name}>`;
  }
  return `<div style="${outermostStyle}">${front}${str}${back}</div>`;
}

/** Turns an element of the page into markup that carries its looks along. */
export class HtmlSerializer {
  #blocked = false;
  #callbacks: ClipCallback[] = [];
  #window: Window = window;
  #sheets?: StyleSheetCollection;
  #rules?: PageRules;

  constructor() {
    clipperWindow.Browser!.addMessageHandlers({
      content_textResource: (response: TextResourceResponse) => {
        try {
          this.#sheets?.msgHandlerTextResource(response);
        } catch (error) {
          this.#doneRecursing(null, error);
        }
      },
    });
  }

  /** Clips the article that the page analysis chose, or the whole body. */
  clipArticle(serializer: HtmlSerializer, complete: ClipCallback, forceWholePage?: boolean): void {
    // The article of a page of frames lies in one of them, and so do its style sheets.
    const clip = (element: Element | null) =>
      serializer.serialize(element, null, true, complete, null, element && windowOf(element));
    if (forceWholePage) {
      clip(bodyOf(document));
      return;
    }
    try {
      (clipperWindow.corvantaPageInfo as PageInfo).getDefaultArticle(clip);
    } catch (error) {
      console.log(`Couldn't get article from pageInfo. Trying default: ${error}`);
      clip(bodyOf(document));
    }
  }

  /** Starts a serialization, or waits for the result of the one under way. */
  serialize(
    element: Element | null,
    range?: Range | null,
    keepStyle?: boolean,
    callback?: ClipCallback | null,
    frameData?: FrameData | null,
    win?: Window | null,
  ): void {
    if (callback) this.#callbacks.push(callback);
    if (this.#blocked) {
      console.warn("Called serialize while blocked. Added callback but won't change base element.");
      return;
    }
    this.#blocked = true;
    this.#window = win ?? window;
    try {
      if (!element) throw new TypeError('There is no element to clip');
      const pageDocument = this.#window.document;
      const base = queryFirst<HTMLBaseElement>(pageDocument, 'base');
      const context = {
        element,
        range,
        keepStyle: Boolean(keepStyle),
        frameData: frameData ?? undefined,
        window: this.#window,
        baseAddress: base?.href || addressOf(pageDocument),
      };
      const sheets = new StyleSheetCollection(
        pageDocument,
        () => this.#startRecurse(context, sheets),
        error => this.#doneRecursing(null, error),
      );
      this.#sheets = sheets;
      sheets.checkStyleSheets();
    } catch (error) {
      this.#doneRecursing(null, error);
    }
  }

  /** A data address for a picture of the page's own origin, or the address as it is. */
  convertImgSrcToBase64IfPossible(element: Element | null, address: string, naturalSize = false): string {
    return imageData(element, address, naturalSize, this.#window);
  }

  /** Gives the page time to apply the fetched rules, then walks in batches with pauses between them. */
  #startRecurse(request: TreeContext, sheets: StyleSheetCollection): void {
    setTimeout(() => {
      try {
        const { document } = request.window;
        const rules = new PageRules(document, sheets);
        this.#rules = rules;
        const context = { ...request, page: { rules, counters: new Counters(document) } };
        this.#recurse(serializeTree(context), context);
      } catch (error) {
        this.#doneRecursing(null, error);
      }
    }, delayBeforeWalk);
  }

  #recurse(walk: Generator<void, string>, context: TreeContext): void {
    try {
      for (let iterationCount = 0; iterationCount < batchSteps; iterationCount++) {
        const step = walk.next();
        if (step.done) {
          this.#doneRecursing(step.value, undefined, context);
          return;
        }
      }
      this.#afterPause(() => this.#recurse(walk, context));
    } catch (error) {
      this.#doneRecursing(null, error);
    }
  }

  /** Nobody uses a page in the background, and its timers come only once a second. */
  #afterPause(run: () => void): void {
    if (!document.hidden) {
      setTimeout(run, pauseBetweenBatches);
      return;
    }
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      run();
    };
    port2.postMessage(null);
  }

  #doneRecursing(str: string | null, problem?: unknown, context?: TreeContext): void {
    if (!this.#blocked) return;
    this.#blocked = false;
    this.#sheets?.cancelPollForStyleSheets();
    let wrapped = str;
    let error = problem;
    try {
      if (str !== null && context?.keepStyle) wrapped = restoreAncestors(str, context);
    } catch (late) {
      wrapped = null;
      error = late;
    }
    this.#rules?.end();
    this.#sheets?.removeStyles();
    const callbacks = this.#callbacks;
    this.#callbacks = [];
    for (const callback of callbacks) {
      try {
        callback(wrapped, error);
      } catch (raised) {
        console.warn(`Couldn't run 'serialize' callback: ${(raised as Error)?.stack}`);
      }
    }
  }
}
