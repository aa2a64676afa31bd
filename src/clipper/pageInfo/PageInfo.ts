/*
 * Answers what a clipping front end asks about the page, mostly from one cached article search. A
 * caller or a `getInfo` message leads to `#findArticle`, which runs detection if no search has
 * been made or the article has lost its place, and lets `chooseArticle` settle on an element.
 * Detection reports through callbacks that fill the list of clean markup, and the search for
 * further pages then adds to that list and to the list of elements. Selection and frame are
 * remembered on the side, since the report and later questions read them from shared fields.
 */
import type { DetectResult } from '../detect/DetectComponent';
import type { NextPageResult } from '../nextPage/NextPageComponent';
import { clipperWindow } from '../page/clipperWindow';
import { bodyOf, computedStyleOf, innerHTML, parentNode, queryAll, textContent } from '../page/dom';
import { chooseArticle, isFrameset } from './chooseArticle';
import {
  addressInViewerExtension,
  canonicalUrl,
  isGmail,
  isGmailThread,
  pageTitle,
  pdfUrl,
  searchQuery,
} from './pageQuestions';
import { getText, type TextOptions } from './pageText';
import { searchEngines } from './searchEngines';
import { findSelection, rangesOf } from './selection';

/**
 * Gets a further page's markup and address, or null for both once the article itself has been
 * handed over. `count` is the length of the clean list at that moment: with markup for the first
 * article, the first further page brings 2.
 */
export type NewPageCallback = (html: string | null, url: string | null, count: number) => void;

export interface PageInfoReport {
  containsImages: boolean;
  documentWidth?: number;
  documentHeight?: number;
  url: string;
  selection: boolean;
  selectionIsInFrame: boolean;
  /**
   * Counted in the body's `textContent`, so text that isn't displayed, such as that of inline
   * scripts, counts too.
   */
  documentLength: number;
  article: boolean;
  recommendationText: string;
  query: string | null;
  searchEngine: string | null;
  favIconUrl: string | null;
  documentIsFrameset: boolean;
  pdf: string | null;
  gmailThread: boolean;
  gmail: boolean;
}

/**
 * 1,048,576 UTF-16 units of the body's markup. Detection is skipped only above this, so a page of
 * exactly that length is still read.
 */
const mostMarkup = 1024 * 1024;

/**
 * Limits for the text alone: the title that goes before a recommendation isn't counted in the
 * 5000.
 */
const recommendationLength = 5000;
const bookmarkLength = 510;

/**
 * Whether a found article still stands in the page. A width of 0 usually means that it is hidden
 * or gone, but an element with `display: contents` has no box of its own while its children are
 * shown, so it passes.
 */
function hasPlace(article: Element): boolean {
  return (
    parentNode(article) !== null &&
    typeof article.getBoundingClientRect === 'function' &&
    (article.getBoundingClientRect().width !== 0 || computedStyleOf(article).display === 'contents')
  );
}

function skipped(why: string): null {
  console.warn(why);
  return null;
}

/** Knows the clipped page: which element is its article, and what else a clipping front end asks. */
export class PageInfo {
  #article: Element | null = null;
  #articles: Element[] = [];
  /**
   * The article's markup, if detection gave any, then that of each further page. `#articles` has
   * the further pages only, so with markup for the first, `#cleanArticles[1]` belongs to
   * `#articles[0]`.
   */
  #cleanArticles: string[] = [];
  #hasCheckedArticle = false;
  #newPageCallback?: NewPageCallback;
  #documentIsFrameset = false;
  #selectionFrameElement: Element | null = null;
  #selectionIsInFrame = false;
  #lastSelectionRanges: Range[] = [];
  #favIconUrl: string | null = null;

  readonly #engines = searchEngines();
  readonly #searchEngine: string | null;
  /**
   * Read once, at construction: a page that later changes its address by script is still reported,
   * and matched to a search engine, by this one.
   */
  readonly #url = location.href;
  readonly #containsImages = queryAll(document, 'img').length > 0;
  /**
   * `document.width` and `document.height` aren't standard; where a browser lacks them, the report
   * has undefined here.
   */
  readonly #documentWidth = (document as Document & { width?: number }).width;
  readonly #documentHeight = (document as Document & { height?: number }).height;

  constructor() {
    // The first engine in the table's order wins when several expressions match.
    const engine = Object.entries(this.#engines).find(([, { regex }]) => regex.test(this.#url));
    this.#searchEngine = engine?.[0] ?? null;
    // The bridge has to be in place before this class is constructed, or the next call throws.
    const bridge = clipperWindow.Browser!;
    bridge.addMessageHandlers({
      getInfo: (request?: { sendToTab?: boolean }) => this.#getInfoRequestHandler(request),
      setFavIconUrl: ({ favIconUrl }: { favIconUrl: string }) => {
        this.#favIconUrl = favIconUrl;
      },
    });
    if (clipperWindow.SAFARI) {
      const remember = () => this.#rememberTextSelection();
      window.addEventListener('mouseup', remember);
      bridge.addKeyboardHandlers?.({ '65 + 91': remember });
    }
  }

  get documentIsFrameset(): boolean {
    return this.#documentIsFrameset;
  }

  get favIconUrl(): string | null {
    return this.#favIconUrl;
  }

  /** Calls back with the article, and returns it: the search ends within the call. */
  getDefaultArticle(
    callback: (article: Element | null) => void,
    newPageCallback?: NewPageCallback,
  ): Element | undefined {
    // Set before the search, because pages can be reported while it runs. It replaces an earlier
    // caller's callback, even when this caller gives none.
    this.#newPageCallback = newPageCallback;
    this.#findArticle(() => {
      callback(this.#article);
      this.#newPageCallback?.(null, null, this.#cleanArticles.length);
    });
    return this.#article ?? undefined;
  }

  getCleanArticle(callback: (articles: string[]) => void, newPageCallback?: NewPageCallback): void {
    this.#newPageCallback = newPageCallback;
    // Hands over the list itself, not a copy, so pages found later appear in it as well.
    this.#findArticle(() => callback(this.#cleanArticles));
  }

  /** The articles of the further pages found so far; the list grows. */
  getAdditionalPages(): Element[] {
    return this.#articles;
  }

  getBiggestImage(callback: (image: { src?: string; width: number; height: number }) => void): void {
    this.getDefaultArticle(article => {
      const images = queryAll<HTMLImageElement>(article ?? document, 'img');
      const best: { src?: string; width: number; height: number } = { width: 0, height: 0 };
      for (const { src, width, height } of images) {
        // Compares areas: 300 × 200 (60,000) beats 500 × 100 (50,000). The first of equals stays,
        // and if no image has an area, the result is 0 by 0 without `src`.
        if (width * height > best.width * best.height) Object.assign(best, { src, width, height });
      }
      callback(best);
    });
  }

  getSelection(): Selection | null {
    const found = findSelection();
    // Asking for the selection also records its frame. A selection outside frames leaves the
    // recorded values as they are.
    if (found?.frame) {
      this.#selectionIsInFrame = true;
      this.#selectionFrameElement = found.frame;
    }
    return found?.selection ?? null;
  }

  getSelectionFrame(): Element | null {
    return this.#selectionFrameElement;
  }

  getTitle(): string {
    return pageTitle(this.#engine);
  }

  getSearchQuery(): string | null {
    return searchQuery(this.#engine);
  }

  getRecommendationText(bookmark: true, callback: (text: string) => void): undefined;
  getRecommendationText(bookmark?: false): string;
  getRecommendationText(bookmark = false, callback?: (text: string) => void): string | undefined {
    const selection = this.getSelection();
    if (bookmark) {
      this.getDefaultArticle(article =>
        callback?.(this.#textOf(article ?? bodyOf(document), bookmarkLength, false)),
      );
      return;
    }
    // Starts no search of its own: it takes the selection, else the article already found, else
    // the body. `cloneContents` copies the selected nodes, so the page keeps them.
    const source = selection?.getRangeAt(0).cloneContents() ?? this.#article ?? bodyOf(document);
    return `${this.getTitle()} ${this.#textOf(source, recommendationLength, true)}`;
  }

  getPdfUrl(): string | null {
    return pdfUrl();
  }

  getCanonicalUrl(): string | null {
    return canonicalUrl();
  }

  isGmail(): boolean {
    return isGmail();
  }

  isGmailThread(): boolean {
    return isGmailThread();
  }

  getRealUrlFromOperaPdfViewerUrl(): string | null {
    return addressInViewerExtension();
  }

  get #engine() {
    return this.#searchEngine === null ? undefined : this.#engines[this.#searchEngine];
  }

  #textOf(node: Node, maxLen: number, removePunc: boolean): string {
    const rules = this.#engine;
    const engine: TextOptions['engine'] = rules && { name: this.#searchEngine as string, rules };
    return getText(node, '', { maxLen, removePunc, engine });
  }

  #findArticle(done: () => void): void {
    // An article that has left the page or collapsed makes everything found with it stale. The
    // lists are replaced, not emptied, so an array handed out earlier keeps its pages but stops
    // growing.
    if (this.#article && !hasPlace(this.#article)) {
      this.#article = null;
      this.#articles = [];
      this.#cleanArticles = [];
      this.#hasCheckedArticle = false;
    }
    // Depends on the flag and not on the article, so a search that chose nothing isn't repeated on
    // each request.
    if (!this.#hasCheckedArticle) this.#luzentaCallback(this.#afterInject());
    done();
  }

  /** Runs detection, and starts the search for further pages. Without it the choice has the site rules and the body. */
  #afterInject(): DetectResult | null {
    // Its text is in its frames.
    if (isFrameset(document)) return null;
    if (innerHTML(bodyOf(document)).length > mostMarkup)
      return skipped('Page over 1mb, skipping article detection.');
    const { initLuzentaComponent__detect: initDetect, initLuzentaComponent__next: initNext } = clipperWindow;
    if (typeof initDetect !== 'function' || typeof initNext !== 'function')
      return skipped("Couldn't find luzenta!");

    // Stays null unless `finished` runs before `start` returns, and then the choice is made
    // without detection's result.
    let found: DetectResult | null = null;
    const luzentaDetect = initDetect({
      callbacks: {
        // Uses `luzentaNext`, which is declared further down, so it must not run before that line
        // has: reading the constant earlier would throw. That is why detection starts last, when
        // both components exist.
        finished: data => {
          found = data;
          if (data._html) this.#cleanArticles.push(data._html);
          if (luzentaNext) luzentaNext.start();
        },
      },
      window,
      queryLib: clipperWindow.queryLibForLuzentaComponent!,
    });
    if (!luzentaDetect) return skipped('failed to initiate luzenta detect component');
    const luzentaNext = initNext({
      callbacks: { newPageFound: page => this.#newPageFound(page) },
      settings: { onCreateNextPagesContainerUseThisId: 'corvantaLuzentaNextContainer' },
      detectComponentInstance: luzentaDetect,
    });
    if (!luzentaNext) return skipped('failed to initiate luzenta next component');
    // Has to precede `start`, whose `finished` callback sets the search for further pages going at
    // once.
    luzentaNext.createNextPagesContainer();
    luzentaDetect.start();
    return found;
  }

  #luzentaCallback(data: DetectResult | null): void {
    const choice = chooseArticle(data, this.#engine, clipperWindow.PageClipInterface!);
    this.#article = choice.article;
    if (choice.documentIsFrameset) this.#documentIsFrameset = true;
    if (choice.frame) this.#selectionFrameElement = choice.frame;
    // Set after the choice, so if detection or `chooseArticle` throws, the next request tries
    // again.
    this.#hasCheckedArticle = true;
  }

  #newPageFound(page: NextPageResult): void {
    this.#cleanArticles.push(page._html);
    // Only the page's first element is kept, while the markup above is stored as given.
    this.#articles.push(page._elements[0]);
    this.#newPageCallback?.(page._html, page._url, this.#cleanArticles.length);
  }

  #rememberTextSelection(): void {
    this.#lastSelectionRanges = rangesOf(this.getSelection() ?? undefined);
  }

  #reselectText(): void {
    const selection = window.getSelection();
    // The old ranges go first: `addRange` does nothing in browsers that allow a single range while
    // one is still selected.
    selection?.removeAllRanges();
    for (const range of this.#lastSelectionRanges) selection?.addRange(range);
  }

  #getInfoRequestHandler(request?: { sendToTab?: boolean }): void {
    const remembered = this.#lastSelectionRanges.length > 0;
    // Restores a selection that has been lost since it was remembered. This comes before the
    // report is made, because the recommendation text is taken from the live selection.
    if (clipperWindow.SAFARI && !request?.sendToTab && remembered && !this.getSelection())
      this.#reselectText();
    // The search comes first, since the report reads the article and the frameset flag from the
    // fields that it fills.
    this.#findArticle(() => this.#respondWithInfo(this.#_getInfoRequestHandler()));
  }

  #respondWithInfo(info: PageInfoReport): void {
    clipperWindow.Browser!.sendToExtension({ name: 'simSearch_receivePageInfo', info });
  }

  #_getInfoRequestHandler(): PageInfoReport {
    // Asked before the object is built, as `getSelection` sets the `#selectionIsInFrame` that is
    // read below. Remembered ranges count as a selection even when nothing is selected now.
    const selection = this.getSelection() !== null || this.#lastSelectionRanges.length > 0;
    return {
      containsImages: this.#containsImages,
      documentWidth: this.#documentWidth,
      documentHeight: this.#documentHeight,
      url: this.#url,
      selection,
      selectionIsInFrame: this.#selectionIsInFrame,
      documentLength: (textContent(bodyOf(document)) ?? '').length,
      article: this.#article !== null,
      recommendationText: this.getRecommendationText(false),
      query: this.getSearchQuery(),
      searchEngine: this.#searchEngine,
      favIconUrl: this.#favIconUrl,
      documentIsFrameset: this.#documentIsFrameset,
      pdf: this.getPdfUrl(),
      gmailThread: this.isGmailThread(),
      gmail: this.isGmail(),
    };
  }
}
