import { withOwnBuiltins } from '../page/builtins';
import type { TextResourceResponse } from '../page/clipperWindow';
import { clipperWindow } from '../page/clipperWindow';
import { addressOf, bodyOf, documentQuery, parentNode } from '../page/dom';
import type { PageInfo } from '../pageInfo/PageInfo';
import type { FrameData } from './frameMarkup';
import { imageData } from './imageData';
import { RuleIndex } from './RuleIndex';
import { resolveStyle } from './resolveStyle';
import { StyleSheetCollection } from './StyleSheetCollection';
import { serializeTree, type TreeContext } from './serializeTree';
import { serializeWithFrames } from './serializeWithFrames';
import { strippableProperties } from './strippableProperties';
import { nodeAllowed, transformNode } from './vocabulary';

/** Receives the clip markup, or null and what ended the clip. */
export type ClipCallback = (str: string | null, error?: unknown) => void;

interface Request extends Pick<TreeContext, 'range' | 'keepStyle' | 'frameData'> {
  element: Element | null;
  /** The frames of the page's own site come along. */
  withFrames?: boolean;
}

const delayBeforeWalk = 300;
const batchSteps = 500;
const batchTime = 40;
const pauseBetweenBatches = 25;
/** A page that grows faster than it is read is clipped as far as this takes. */
const longestWalk = 40_000;
const outermostStyle = 'font-size: 16px';

/** Wraps the clip in its ancestors, which carry the fonts and colours that it inherits. */
function restoreAncestors(str: string, context: TreeContext): string {
  let front = '';
  let back = '';
  let current = parentNode(context.element);
  while (current && parentNode(current)) {
    const name = transformNode(current as Element);
    if (nodeAllowed(name)) {
      const { style = '' } = resolveStyle(current as Element, context, strippableProperties);
      front = `<${name}${style}>${front}`;
      back += `</${name}>`;
    }
    current = parentNode(current);
  }
  return `<div style="${outermostStyle}">${front}${str}${back}</div>`;
}

/** Turns an element of the page into markup that carries its looks along. */
export class HtmlSerializer {
  #blocked = false;
  #callbacks: ClipCallback[] = [];
  #window: Window = window;
  #sheets?: StyleSheetCollection;

  constructor() {
    clipperWindow.Browser!.addMessageHandlers({
      content_textResource: withOwnBuiltins((response: TextResourceResponse) => {
        try {
          this.#sheets?.msgHandlerTextResource(response);
        } catch (error) {
          this.#doneRecursing(null, error);
        }
      }),
    });
  }

  /** Clips the article that the page analysis chose, or the whole body, with what its frames show. */
  clipArticle(serializer: HtmlSerializer, complete: ClipCallback, forceWholePage?: boolean): void {
    const clip = (element: Element | null) =>
      serializer.#begin({ element, keepStyle: true, withFrames: true }, complete, window);
    const clipBody = (error: unknown) => {
      console.log(`Couldn't get article from pageInfo. Trying default: ${error}`);
      clip(bodyOf(document));
    };
    withOwnBuiltins(() => {
      if (forceWholePage) {
        clip(bodyOf(document));
        return;
      }
      try {
        (clipperWindow.corvantaPageInfo as PageInfo).getDefaultArticle(clip, undefined, clipBody);
      } catch (error) {
        clipBody(error);
      }
    })();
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
    const request = { element, range, keepStyle: Boolean(keepStyle), frameData: frameData ?? undefined };
    this.#begin(request, callback, win ?? window);
  }

  #begin(request: Request, callback: ClipCallback | null | undefined, pageWindow: Window): void {
    if (callback) this.#callbacks[this.#callbacks.length] = callback;
    if (this.#blocked) {
      console.warn("Called serialize while blocked. Added callback but won't change base element.");
      return;
    }
    this.#blocked = true;
    this.#window = pageWindow;
    withOwnBuiltins(() => this.#collectSheets(request))();
  }

  #collectSheets(request: Request): void {
    const pageDocument = this.#window.document;
    const { element } = request;
    try {
      if (!element) throw new TypeError('There is no element to clip');
      const base = documentQuery<HTMLBaseElement>(pageDocument, 'base');
      const context = {
        ...request,
        element,
        window: this.#window,
        counters: new Map(),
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
  #startRecurse(
    context: Omit<TreeContext, 'rules' | 'deadline'> & Pick<Request, 'withFrames'>,
    sheets: StyleSheetCollection,
  ): void {
    let walk: Generator<void, string>;
    const recurse = withOwnBuiltins(() => {
      const end = performance.now() + batchTime;
      try {
        for (let i = 0; i < batchSteps && performance.now() < end; i++) {
          const step = walk.next();
          if (step.done) {
            this.#doneRecursing(step.value, undefined, full);
            return;
          }
        }
        setTimeout(recurse, pauseBetweenBatches);
      } catch (error) {
        this.#doneRecursing(null, error);
      }
    });
    let full: TreeContext;
    const begin = withOwnBuiltins(() => {
      try {
        const rules = new RuleIndex(context.window.document, sheets);
        full = { ...context, rules, deadline: performance.now() + longestWalk };
        walk = context.withFrames ? serializeWithFrames(full) : serializeTree(full);
      } catch (error) {
        this.#doneRecursing(null, error);
        return;
      }
      recurse();
    });
    setTimeout(begin, delayBeforeWalk);
  }

  #doneRecursing(str: string | null, problem?: unknown, context?: TreeContext): void {
    if (!this.#blocked) return;
    this.#blocked = false;
    this.#sheets?.cancelPollForStyleSheets();
    let wrapped = str;
    let error = problem;
    try {
      if (str !== null && context?.keepStyle) wrapped = restoreAncestors(str, context);
      this.#sheets?.removeStyles();
    } catch (late) {
      wrapped = null;
      error = late;
    }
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
