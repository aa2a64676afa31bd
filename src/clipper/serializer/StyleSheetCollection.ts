import type { TextResourceResponse } from '../page/clipperWindow';
import { clipperWindow } from '../page/clipperWindow';
import {
  addressOf,
  appendChild,
  createElement,
  headOf,
  insertBefore,
  parentNode,
  styleSheetsOf,
  topElementOf,
} from '../page/dom';
import { resolved } from '../utils/waitingPicture';
import { directoryOf, reconstituteUrl, replaceUrls } from './cssText';
import { isSwitchedOff, mediaMatch } from './sheetState';

const maxStylesToAdd = 100;
const CSS_POLL_INTERVAL = 100;
const CSS_POLL_MAXIMUM = 10_000;

/** A sheet that the host was asked for. */
interface SheetRequest {
  href: string;
  /** The node in front of which the fetched rules go: they keep their place in the cascade. */
  owner: Node | null;
  /** When its rules apply. */
  media: string;
  /** The rule that names it, for an imported sheet. */
  rule?: CSSImportRule;
  /** The element that holds the answer, once that has come. */
  inserted?: HTMLStyleElement;
}

const never = 'not all';

/** Fetched rules move into the page, and their addresses with them. */
export function preProcessStyle(text: string, sheetAddress: string, pageAddress: string): string {
  const directory = directoryOf(sheetAddress);
  if (!text || directory === directoryOf(pageAddress)) return text;
  return replaceUrls(text, address => reconstituteUrl(directory, address));
}

/**
 * Where a fetch ends at a page, one to sign in or to say that there is nothing, that page's own rules may stand
 * in the text. Old style sheets begin with the sign of a comment in markup.
 */
const isMarkup = (text: string) => /^\s*<(?!!--)/.test(text.replace(/<!--[\s\S]*?-->/g, ''));

/** Rules for the screen, whatever else they ask of it. */
const usableMedia = ({ media }: { media: MediaList }): boolean =>
  media.length === 0 || Array.from(media).some(entry => /\b(?:screen|all)\b/i.test(entry));

function canAccessCssRules(sheet: CSSStyleSheet): boolean {
  try {
    return Boolean(sheet.cssRules);
  } catch {
    return false;
  }
}

/** What a fetched sheet imports, the view may still be looking for in the wrong place. */
const isImported = ({ styleSheet, supportsText }: CSSImportRule, origin: string | undefined): boolean =>
  styleSheet !== null || (origin !== undefined && (!supportsText || CSS.supports(supportsText)));

/**
 * The first phase of a clip: what the page may not read of its own style sheets, the host fetches, and
 * it stands in the page as `style` elements for as long as the clip takes.
 */
export class StyleSheetCollection {
  /** Imports whose rules the host's answer has put into the page once more. */
  readonly replacedImports = new Set<unknown>();
  /** Sheets for what the page's policy keeps out of it, by the node in front of which they would stand. */
  readonly standIns = new Map<Node | null, CSSStyleSheet[]>();
  /** Every request, in its order. */
  readonly #stylesAdded: SheetRequest[] = [];
  readonly #pendingStyleSheets: SheetRequest[] = [];
  /** Inserted, and still to be examined; nothing for one that the page has refused. */
  readonly #outstandingStyleSheets: (CSSStyleSheet | undefined)[] = [];
  #stylesToRemove: HTMLStyleElement[] = [];
  #pendingStyleCount = 0;
  #styleInterval?: ReturnType<typeof setInterval>;
  #elapsedCSSTime = 0;
  #answered = false;
  #ended = false;

  constructor(
    private readonly document: Document,
    private readonly done: () => void,
    private readonly failed: (error: unknown) => void,
  ) {}

  checkStyleSheets(): void {
    for (const sheet of Array.from(styleSheetsOf(this.document))) this.#checkStyleSheet(sheet);
    if (this.#pendingStyleCount === 0) {
      this.#end();
      return;
    }
    this.#pollForStyleSheets();
  }

  /** The host's answer: its text takes its place in the page. */
  msgHandlerTextResource(response: TextResourceResponse): void {
    if (this.#ended) return;
    const awaited = this.#pendingStyleSheets.findIndex(({ href }) => href === response.href);
    if (awaited >= 0) {
      // A host whose fetch has failed may have no text.
      this.#insert(this.#pendingStyleSheets.splice(awaited, 1)[0], response.responseText ?? '');
    }
    this.#answered = true;
  }

  /** Ends the phase, whatever is still awaited. */
  cancelPollForStyleSheets(): void {
    this.#ended = true;
    clearInterval(this.#styleInterval);
  }

  /** Takes the fetched sheets out of the page again. */
  removeStyles(): void {
    for (const style of this.#stylesToRemove) style.remove();
    this.#stylesToRemove = [];
  }

  #end(): void {
    this.cancelPollForStyleSheets();
    this.done();
  }

  #request(request: SheetRequest): void {
    this.#pendingStyleCount++;
    this.#stylesAdded.push(request);
    this.#pendingStyleSheets.push(request);
    const sent = clipperWindow.Browser!.sendToExtension({ name: 'main_getTextResource', href: request.href });
    if (sent !== false) return;
    // No answer comes.
    this.#pendingStyleSheets.splice(this.#pendingStyleSheets.indexOf(request), 1);
    this.#pendingStyleCount--;
  }

  /** Answers come in any order; the imports of one sheet count in the order in which it names them. */
  #placeOf({ href }: SheetRequest): Node | null {
    const [{ owner }, ...later] = this.#stylesAdded.slice(
      this.#stylesAdded.findIndex(asked => asked.href === href),
    );
    const next = later.find(asked => asked.owner === owner && asked.inserted?.sheet);
    return next ? this.#startOf(next) : owner;
  }

  /** Where the rules of an answered request begin: its own imports stand in front of it. */
  #startOf({ inserted }: SheetRequest): Node | null {
    const first = this.#stylesAdded.find(asked => asked.owner === inserted && asked.inserted);
    return first ? this.#startOf(first) : (inserted ?? null);
  }

  #insert(request: SheetRequest, fetched: string): void {
    const { href, media, rule } = request;
    const text = preProcessStyle(isMarkup(fetched) ? '' : fetched, href, addressOf(this.document));
    const style = createElement(this.document, 'style');
    style.type = 'text/css';
    // Imports can't stand inside a layer's block.
    const isLayered = rule?.layerName != null && text !== '' && !/@import/i.test(text);
    style.textContent = isLayered ? `@layer ${rule.layerName}{${text}}` : text;
    if (media) style.media = media;
    style.dataset.corvantaOriginatingUrl = href;
    const owner = this.#placeOf(request);
    const parent = owner && parentNode(owner);
    if (parent) insertBefore(parent, style, owner);
    else appendChild(headOf(this.document) ?? topElementOf(this.document), style);
    this.#stylesToRemove.push(style);
    request.inserted = style;

    const sheet = style.sheet ?? this.#standIn(style, parent ? owner : null);
    // Where the host's fetch failed, the page may still read the sheet itself.
    if (rule && sheet?.cssRules.length) this.replacedImports.add(rule);
    this.#outstandingStyleSheets.push(sheet);
  }

  #checkStyleSheet(sheet: CSSStyleSheet): void {
    if (!usableMedia(sheet)) return;
    if (this.#stylesAdded.length >= maxStylesToAdd) {
      console.warn(`Hit style cap of ${maxStylesToAdd} styles. Stopping.`);
      return;
    }
    const owner = sheet.ownerNode as HTMLElement | null;
    const media = isSwitchedOff(sheet) ? never : sheet.media.mediaText;
    if (!canAccessCssRules(sheet)) {
      if (sheet.href) this.#request({ href: sheet.href, owner, media });
      return;
    }
    const origin = owner?.dataset?.corvantaOriginatingUrl;
    for (const rule of sheet.cssRules as Iterable<CSSRule> as Iterable<CSSImportRule>) {
      if (rule.type !== 3 || !isImported(rule, origin)) continue;
      const loaded = rule.styleSheet?.href ?? rule.href;
      const href = origin ? resolved(rule.href, { baseURI: origin }) : loaded;
      if (!href) continue;
      // The view resolves the imports of a fetched sheet against the page: that is some other sheet.
      if (href !== loaded) this.replacedImports.add(rule);
      if (this.#stylesAdded.some(request => request.href === href)) continue;
      // Both conditions must hold, and an element has room for one.
      const own = mediaMatch(media, this.document) && rule.media.mediaText;
      this.#request({ href, owner, media: own || media, rule });
    }
  }

  /** A host that answers nothing doesn't hold up the clip for ever. */
  #pollForStyleSheets(): void {
    let before = Date.now();
    this.#styleInterval = setInterval(() => {
      const now = Date.now();
      // In the background it comes only once a second, and has more to do.
      const due = Math.min(Math.round((now - before) / CSS_POLL_INTERVAL), 10);
      before = now;
      try {
        this.#poll();
        for (let i = 1; i < due && !this.#ended; i++) this.#poll();
      } catch (error) {
        this.cancelPollForStyleSheets();
        this.failed(error);
      }
    }, CSS_POLL_INTERVAL);
  }

  /** A page that allows no style elements still allows sheets that no element owns, in views that have them. */
  #standIn(style: HTMLStyleElement, owner: Node | null): CSSStyleSheet | undefined {
    if (!('replaceSync' in CSSStyleSheet.prototype)) return;
    const sheet = new CSSStyleSheet({ media: style.media });
    sheet.replaceSync(style.textContent ?? '');
    this.standIns.set(owner, [...(this.standIns.get(owner) ?? []), sheet]);
    return sheet;
  }

  #poll(): void {
    const isFull = this.#answered && this.#stylesAdded.length >= maxStylesToAdd;
    if (isFull || this.#elapsedCSSTime > CSS_POLL_MAXIMUM) {
      console.log('cancelling css poll');
      this.#end();
      return;
    }
    if (this.#outstandingStyleSheets.length > 0) {
      const sheet = this.#outstandingStyleSheets.shift();
      if (sheet) this.#checkStyleSheet(sheet);
      this.#pendingStyleCount--;
    }
    if (this.#pendingStyleCount === 0) {
      this.#end();
      return;
    }
    this.#elapsedCSSTime += CSS_POLL_INTERVAL;
  }
}
