/*
 * Describes the object that follows an article from page to page. `start` records the current
 * address and calls `nextPage__find`, which picks a link and hands it to `nextPage__loadToFrame`;
 * the answer goes through `nextPage__ajaxComplete` into a frame, and `nextPage__loadedInFrame`
 * reports the page and searches again from its links. `createNextPagesContainer` has to run before
 * the first answer, which is dropped without a container.
 */
import type { DebugTools, DetectComponent } from '../detect/DetectComponent';
import type { ExploreRecord } from '../detect/ExploreRecord';
import type { Selection } from '../queryLib/queryLib';

export interface NextPageResult {
  _url: string;
  _html: string;
  /** The element that detection chose in the page's frame. */
  _elements: Element[];
}

export interface NextPageSettings {
  onCreateNextPageFramesUseThisIdPrefix: string;
  onCreateNextPagesContainerUseThisId: string;
  onCreateNextPagesContainerDoNotInsertCSS: boolean;
  /**
   * Set on a frame just before its page is handled, so that a second load event does nothing.
   */
  onLoadingNextPageFramesUseThisAttribute: string;
  onLoadingNextPageFramesUseThisAttributeValue: string;
}

export interface PossibleLink {
  _node: Element;
  _href: string;
  _title: string;
  _caption: string;
  _distance: number;
}

export interface NextPageRequest {
  callbacks: { newPageFound(page: NextPageResult): void };
  detectComponentInstance: DetectComponent;
  settings?: Partial<NextPageSettings>;
}

/** Finds the further pages of an article that runs over several, one after the other. */
export interface NextPageComponent extends NextPageRequest, DebugTools {
  settings: NextPageSettings;
  window: Window;
  document: Document;
  $window: Selection;
  $document: Selection;
  debug: boolean;
  parseOptions: { _next_page_keywords: string[]; _next_page_keywords_not: string[] };
  /**
   * The first entry is the starting page with its address alone. The length plus one is the number
   * of the page looked for next.
   */
  pages: (NextPageResult | Pick<NextPageResult, '_url'>)[];
  nextPages?: { element: HTMLElement; $element: Selection };
  nextPage__firstFragment__firstPage: string;
  nextPage__firstFragment__lastPage: string;

  createNextPagesContainer(): void;
  start(): void;
  nextPage__find(pageWindow: Window, links: ExploreRecord[]): void;
  nextPage__find__possible(pageWindow: Window, links: ExploreRecord[], factor: number): PossibleLink[];
  nextPage__loadToFrame(page: number, address: string): void;
  nextPage__ajaxComplete(page: number, text: string, status?: string, request?: XMLHttpRequest): void;
  nextPage__ajaxError(page: number, request: XMLHttpRequest, status: string, error: string): void;
  nextPage__loadedInFrame(page: number, frameWindow: Window): void;
  escape_html(text: string): string;
}

declare module '../page/clipperWindow' {
  interface ClipperGlobals {
    initLuzentaComponent__next?: (request?: NextPageRequest) => NextPageComponent | false;
  }
}
