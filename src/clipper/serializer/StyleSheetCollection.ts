import { withOwnBuiltins } from '../page/builtins';
import type { TextResourceResponse } from '../page/clipperWindow';
import { clipperWindow } from '../page/clipperWindow';
import {
  addressOf,
  appendChild,
  createElement,
  headOf,
  insertBefore,
  parentNode,
  removeChild,
  styleSheetsOf,
  topElementOf,
} from '../page/dom';
import { reconstituteUrl, replaceUrls } from './cssText';

const maxStylesToAdd = 100;
const CSS_POLL_INTERVAL = 100;
const CSS_POLL_MAXIMUM = 10_000;

/** A sheet that the host was asked for. */
interface SheetRequest {
  href: string;
  /** The node in front of which the fetched rules go: they keep their place in the cascade. */
  owner: Node | null;
}
type Examined = SheetRequest | CSSStyleSheet | CSSMediaRule;

const directoryOf = (address: string) => address.replace(/[^/]*$/, '');

/** Fetched rules move into the page, and their addresses with them. */
export function preProcessStyle(text: string, sheetAddress: string, pageAddress: string): string {
  const directory = directoryOf(sheetAddress);
  if (!text || directory === directoryOf(pageAddress)) return text;
  return replaceUrls(text, address => reconstituteUrl(directory, address));
}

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

/**
 * The first phase of a clip: what the page may not read of its own style sheets, the host fetches, and
 * it stands in the page as `style` elements for as long as the clip takes.
 */
export class StyleSheetCollection {
  /** The addresses requested. */
  readonly stylesAdded: string[] = [];
  /** Imported sheets whose rules the host's answer has put into the page once more. */
  readonly replacedSheets = new Set<CSSStyleSheet>();
  /** Sheets for what the page's policy keeps out of it, by the node in front of which they would stand. */
  readonly standIns = new Map<Node | null, CSSStyleSheet[]>();
  readonly #importedSheets = new Map<string, CSSStyleSheet[]>();
  readonly #styleSheetList: Examined[] = [];
  readonly #pendingStyleSheets: string[] = [];
  #outstandingStyleSheets: { style: HTMLStyleElement; index: number; owner: Node | null }[] = [];
  #stylesToRemove: HTMLStyleElement[] = [];
  #pendingStyleCount = 0;
  #styleInterval?: ReturnType<typeof setInterval>;
  #unanswered?: ReturnType<typeof setTimeout>;
  #elapsedCSSTime = 0;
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
    // A host that answers nothing doesn't hold up the clip for ever.
    this.#unanswered = setTimeout(() => this.#pollForStyleSheets(), CSS_POLL_MAXIMUM);
  }

  /** The host's answer: its text takes its place in the page. */
  msgHandlerTextResource(response: TextResourceResponse): void {
    if (this.#ended) return;
    const { href, responseText } = response;
    const awaited = this.#pendingStyleSheets.indexOf(href);
    if (awaited >= 0) {
      this.#pendingStyleSheets.splice(awaited, 1);
      for (const sheet of this.#importedSheets.get(href) ?? []) this.replacedSheets.add(sheet);
      const index = this.#styleSheetList.findIndex(entry => 'href' in entry && entry.href === href);
      const entry = this.#styleSheetList[index] as SheetRequest;
      const style = createElement(this.document, 'style');
      style.type = 'text/css';
      style.textContent = preProcessStyle(responseText, href, addressOf(this.document));
      style.dataset.corvantaOriginatingUrl = href;
      const parent = entry.owner && parentNode(entry.owner);
      if (parent) insertBefore(parent, style, entry.owner);
      else appendChild(headOf(this.document) ?? topElementOf(this.document), style);
      this.#stylesToRemove.push(style);
      this.#outstandingStyleSheets.push({ style, index, owner: parent ? entry.owner : null });
    }
    this.#pollForStyleSheets();
  }

  /** Ends the phase, whatever is still awaited. */
  cancelPollForStyleSheets(): void {
    this.#ended = true;
    clearInterval(this.#styleInterval);
    clearTimeout(this.#unanswered);
  }

  /** Takes the fetched sheets out of the page again. */
  removeStyles(): void {
    for (const style of this.#stylesToRemove) {
      const parent = parentNode(style);
      if (parent) removeChild(parent, style);
    }
    this.#stylesToRemove = [];
  }

  #end(): void {
    this.cancelPollForStyleSheets();
    this.done();
  }

  #request(href: string, owner: Node | null): void {
    this.#styleSheetList.push({ href, owner });
    this.#pendingStyleCount++;
    this.stylesAdded.push(href);
    this.#pendingStyleSheets.push(href);
    clipperWindow.Browser!.sendToExtension({ name: 'main_getTextResource', href });
  }

  #checkStyleSheet(sheet: CSSStyleSheet): void {
    if (!usableMedia(sheet)) return;
    if (this.stylesAdded.length >= maxStylesToAdd) {
      console.warn(`Hit style cap of ${maxStylesToAdd} styles. Stopping.`);
      return;
    }
    const owner = sheet.ownerNode as HTMLElement | null;
    const isReadable = canAccessCssRules(sheet);
    if (!isReadable && sheet.href) {
      this.#request(sheet.href, owner);
      return;
    }
    const origin = owner?.dataset?.corvantaOriginatingUrl;
    for (const rule of isReadable ? sheet.cssRules : []) {
      if (rule.type === 3) {
        const { href, styleSheet } = rule as CSSImportRule;
        if (!styleSheet) continue;
        // The view resolves the imports of a fetched sheet against the page.
        const address = origin ? new URL(href, origin).href : (styleSheet.href ?? href);
        this.#importedSheets.set(address, [...(this.#importedSheets.get(address) ?? []), styleSheet]);
        if (!this.stylesAdded.includes(address)) this.#request(address, owner);
      } else if (rule.type === 4 && usableMedia(rule as CSSMediaRule)) {
        this.#styleSheetList.push(rule as CSSMediaRule);
      }
    }
    this.#styleSheetList.push(sheet);
  }

  #pollForStyleSheets(): void {
    clearTimeout(this.#unanswered);
    const tick = withOwnBuiltins(() => {
      try {
        this.#poll();
      } catch (error) {
        this.cancelPollForStyleSheets();
        this.failed(error);
      }
    });
    this.#styleInterval ??= setInterval(tick, CSS_POLL_INTERVAL);
  }

  /** A page that allows no style elements still allows sheets that no element owns. */
  #standIn({ style, owner }: { style: HTMLStyleElement; owner: Node | null }): CSSStyleSheet {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style.textContent ?? '');
    this.standIns.set(owner, [...(this.standIns.get(owner) ?? []), sheet]);
    return sheet;
  }

  #poll(): void {
    if (this.stylesAdded.length >= maxStylesToAdd || this.#elapsedCSSTime > CSS_POLL_MAXIMUM) {
      console.log('cancelling css poll');
      this.#end();
      return;
    }
    const ready = this.#outstandingStyleSheets[0];
    if (ready) {
      const sheet = ready.style.sheet ?? this.#standIn(ready);
      this.#styleSheetList[ready.index] = sheet;
      this.#checkStyleSheet(sheet);
      this.#outstandingStyleSheets = this.#outstandingStyleSheets.filter(pair => pair !== ready);
      this.#pendingStyleCount--;
    }
    if (this.#pendingStyleCount === 0) {
      this.#end();
      return;
    }
    this.#elapsedCSSTime += CSS_POLL_INTERVAL;
  }
}
