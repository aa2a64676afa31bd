import { escapeHtml, firstFragment, levenshteinDistance } from '../detect/measures';
import { isolateTitle, withoutTitleBlock } from '../detect/title';
import {
  addressOf,
  appendChild,
  bodyOf,
  createElement,
  getAttribute,
  queryFirst,
  titleOf,
} from '../page/dom';
import type {
  NextPageComponent,
  NextPageRequest,
  NextPageResult,
  NextPageSettings,
} from './NextPageComponent';
import { chooseNextLink, possibleLinks } from './possibleLinks';

const defaults: NextPageSettings = {
  onCreateNextPageFramesUseThisIdPrefix: 'luzenta_next_page_frame__',
  onCreateNextPagesContainerUseThisId: 'luzenta_next_pages_container',
  onCreateNextPagesContainerDoNotInsertCSS: false,
  onLoadingNextPageFramesUseThisAttribute: 'luzenta_next_page_loaded',
  onLoadingNextPageFramesUseThisAttributeValue: 'yes',
};

const requestTimeout = 10 * 1000;
const framePoll = 50;
/** Calendars and archives have a next page for ever. */
const mostPages = 50;
/** Texts closer than this are the same page. */
const samePageDistance = 100;

/** Cuts out every element of that name; one that never ends takes the rest with it. */
function withoutElements(markup: string, name: string): string {
  const start = new RegExp(`<\\s*${name}(?:[\\s/][^>]*)?>`, 'gi');
  const end = new RegExp(`<\\s*/\\s*${name}\\s*>`, 'gi');
  let kept = '';
  let at = 0;
  for (;;) {
    start.lastIndex = at;
    const opened = start.exec(markup);
    if (!opened) return kept + markup.slice(at);
    kept += markup.slice(at, opened.index);
    at = start.lastIndex;
    if (/\/\s*>$/.test(opened[0])) continue;
    end.lastIndex = at;
    if (!end.exec(markup)) return kept;
    at = end.lastIndex;
  }
}

/** The fetched page without its scripts and what stands in for them. */
export const withoutScripts = (markup: string): string =>
  withoutElements(withoutElements(markup, 'script'), 'noscript');

/** The frame takes its address from the first page: pictures and links of a further one would be looked for there. */
function withAddress(markup: string, address: string): string {
  if (/<base\s[^>]*href/i.test(markup)) return markup;
  const base = `<base href="${escapeHtml(address)}">`;
  return markup.replace(/^(?:\s*<[!?](?:--[\s\S]*?--)?[^>]*>)*/, start => start + base);
}

/** A data file, a script or a plain text is no further page, whatever its address says. */
function isPage(request?: Pick<XMLHttpRequest, 'getResponseHeader'>): boolean {
  const type = request?.getResponseHeader('Content-Type');
  return !type || /^\s*(?:text\/html|application\/xhtml\+xml)\b/i.test(type);
}

function createContainer(component: NextPageComponent): void {
  const { document, settings } = component;
  const id = settings.onCreateNextPagesContainerUseThisId;
  const body = bodyOf(document);
  const container = createElement(document, 'div');
  container.id = id;
  if (!settings.onCreateNextPagesContainerDoNotInsertCSS) {
    const style = createElement(document, 'style');
    style.id = `${id}__css`;
    style.type = 'text/css';
    const hidden =
      'margin: 0; padding: 0; border: none; position: absolute; width: 10px; height: 10px; top: -100px; left: -100px;';
    style.textContent = `#${id} { ${hidden} }\n#${id} iframe { ${hidden} }`;
    appendChild(body, style);
    // Where the page's policy allows no style elements, this keeps the frames out of sight.
    container.style.cssText = `${hidden} overflow: hidden;`;
  }
  // It is laid out from its first frame on: on a large page that alone takes its time.
  container.style.display = 'none';
  appendChild(body, container);
  component.nextPages = {
    element: container,
    $element: component.detectComponentInstance.queryLib(container),
  };
}

function writeToFrame(component: NextPageComponent, page: number, text: string): void {
  const { document, settings, nextPages } = component;
  if (!nextPages) return;
  const frame = createElement(document, 'iframe');
  frame.id = settings.onCreateNextPageFramesUseThisIdPrefix + page;
  frame.setAttribute('scrolling', 'no');
  frame.setAttribute('frameborder', '0');
  // The page is only read: neither its scripts nor its handlers may run a second time.
  frame.setAttribute('sandbox', 'allow-same-origin');
  // The container hides all but a corner. What a page shows only where there is room belongs to the article, too.
  if (!settings.onCreateNextPagesContainerDoNotInsertCSS) {
    frame.style.width = `${component.window.innerWidth}px`;
    frame.style.height = `${component.window.innerHeight}px`;
  }
  nextPages.element.style.display = '';
  appendChild(nextPages.element, frame);

  const look = () => {
    const found = queryFirst(nextPages.element, `[id="${frame.id}"]`) as HTMLIFrameElement | null;
    const frameDocument = found?.contentDocument;
    // The site may have replaced all of its page meanwhile.
    if (frameDocument || !found?.isConnected) clearInterval(timer);
    if (!found || !frameDocument) return;
    const loaded = settings.onLoadingNextPageFramesUseThisAttribute;
    const yes = settings.onLoadingNextPageFramesUseThisAttributeValue;
    const onLoad = () => {
      const { contentDocument, contentWindow } = found;
      if (getAttribute(found, loaded) === yes || !contentDocument || !contentWindow) return;
      if (contentDocument.readyState !== 'interactive' && contentDocument.readyState !== 'complete') return;
      found.setAttribute(loaded, yes);
      component.nextPage__loadedInFrame(page, contentWindow);
    };
    found.addEventListener('load', onLoad);
    frameDocument.open();
    try {
      frameDocument.write(text);
    } catch {
      // A page may allow no markup that its own scripts haven't vouched for: it has no further pages then.
    }
    frameDocument.close();
  };
  const timer = setInterval(look, framePoll);
}

/** Completes the caller's object to the next-page component, or says false when it lacks something. */
export function initNext(request?: NextPageRequest): NextPageComponent | false {
  const detect = request?.detectComponentInstance;
  if (!request || !detect || !request.callbacks?.newPageFound) return false;

  const component = request as NextPageComponent;
  const settings = Object.fromEntries(
    Object.entries(defaults).map(([name, value]) => [
      name,
      request.settings?.[name as keyof NextPageSettings] || value,
    ]),
  ) as unknown as NextPageSettings;
  const addresses = new Map<number, string>();

  const take = (page: number, frameWindow: Window): void => {
    const found = detect.getContent__findInPage(frameWindow);
    const fragment = firstFragment(found._html);
    for (const known of [
      component.nextPage__firstFragment__firstPage,
      component.nextPage__firstFragment__lastPage,
    ]) {
      if (levenshteinDistance(fragment, known) < samePageDistance) return;
    }
    component.nextPage__firstFragment__lastPage = fragment;
    let html = found._html;
    for (const title of [titleOf(component.document), detect.articleTitle]) {
      html = withoutTitleBlock(isolateTitle(detect, html, title));
    }
    const result: NextPageResult = {
      _url: addresses.get(page) ?? '',
      _html: html,
      _elements: [found._targetCandidate.__node],
    };
    addresses.delete(page);
    component.pages.push(result);
    component.callbacks.newPageFound(result);
    component.nextPage__find(frameWindow, found._links);
  };

  return Object.assign(component, {
    settings,
    window: detect.window,
    document: detect.document,
    $window: detect.$window,
    $document: detect.$document,
    debug: detect.debug,
    writeLog: detect.writeLog,
    log: detect.log,
    debugRemember: detect.debugRemember,
    debugOutline: detect.debugOutline,
    debugTimerStart: detect.debugTimerStart,
    debugTimerEnd: detect.debugTimerEnd,
    escape_html: escapeHtml,
    parseOptions: {
      _next_page_keywords: ['next page', 'next', 'vorw&#228;rts', 'weiter', '&#27425;&#12408;'],
      _next_page_keywords_not: ['article', 'story', 'post', 'comment', 'section', 'chapter'],
    },
    pages: [],
    nextPage__firstFragment__firstPage: '',
    nextPage__firstFragment__lastPage: '',

    createNextPagesContainer: () => createContainer(component),
    start: () => {
      component.nextPage__firstFragment__firstPage = detect.nextPage__firstFragment__firstPage;
      component.nextPage__firstFragment__lastPage = detect.nextPage__firstFragment__lastPage;
      component.pages = [{ _url: addressOf(component.document) }];
      component.nextPage__find(component.window, detect.nextPage__firstLinks);
    },
    nextPage__find: (pageWindow, links) => {
      const page = component.pages.length + 1;
      const possible = component.nextPage__find__possible(pageWindow, links, 0.5);
      if (possible.length === 0 || page > mostPages) {
        component.log('no next link found');
        return;
      }
      component.log('possible next', possible);
      const link = chooseNextLink(possible, page, component.parseOptions);
      if (!link) return;
      component.debugOutline(link._node, 'target', 'next-page');
      component.log('NextPage Link', link);
      component.nextPage__loadToFrame(page, link._href);
    },
    nextPage__find__possible: (_pageWindow, links, factor) =>
      possibleLinks(
        addressOf(component.document),
        component.pages.map(page => page._url),
        links,
        factor,
      ),
    nextPage__loadToFrame: (page, address) => {
      addresses.set(page, address);
      detect.queryLib.ajax({
        url: address,
        type: 'GET',
        dataType: 'html',
        timeout: requestTimeout,
        success: (text, status, xhr) => component.nextPage__ajaxComplete(page, text, status, xhr),
        error: (xhr, status, error) => component.nextPage__ajaxError(page, xhr, status, error),
      });
    },
    nextPage__ajaxComplete: (page, text, _status, xhr) => {
      if (!text || !isPage(xhr)) return;
      const address = xhr?.responseURL || addresses.get(page) || '';
      writeToFrame(component, page, withAddress(withoutScripts(text), address));
    },
    nextPage__ajaxError: () => {},
    nextPage__loadedInFrame: take,
  } satisfies Partial<NextPageComponent>);
}
