/*
 * Recognises content sites by the page's address, reads the title, description and cover for a
 * clip's card, and waits for the page to be ready. Card data comes from the meta elements first,
 * and the page's own elements fill in a title or cover that these don't name. The bridge and the
 * readability tests are looked up on globalThis at each call, so they must be installed before the
 * methods that need them run. Without them, most of these methods fall back to fixed values or a
 * plain answer.
 */
import { KOVLog } from './KOVLog';
import { messageHandler, type QZClipperBridge } from './QZClipperBridge';
import { isSite } from './sites';

export interface PageBasicInfo {
  /** No value when the page names it in an element without content; so with the others. */
  title: string | null;
  desc: string | null;
  cover: string | null;
}

interface SiteGlobals {
  QZPageBridge?: QZClipperBridge;
  /** The site DOM clipper's site tests. */
  readability?: { isDouyin(): boolean; isXiaohongshu(): boolean; isBilibili(): boolean };
}
const siteGlobals = globalThis as SiteGlobals;

export function dbg(text: string): void {
  if (typeof console === 'undefined') return;
  console.log(`Readability: ${text}`);
  messageHandler('qzloghandler')?.postMessage({ log: text });
}

const sharedNotes = /corvanta\.cn\/moxtrale\/note/i;

/** Tells which content site the page belongs to, and reads what a clip's card shows. */
export class QZUtility {
  /**
   * No value until the test has run through. A failed test leaves it so, and the next call tries
   * again; an answer once found stays for the life of the instance.
   */
  #isXLS?: boolean;

  isSpecificHost(pattern: RegExp | string): boolean {
    // The pattern may match anywhere in the host, and a dot in a string stands for any character.
    // A new RegExp also starts at position 0, whatever a global one passed in has matched before.
    return new RegExp(pattern).test(location.host);
  }

  /** A WeChat post made of image swipers, told by the traits in the bridge's settings. */
  isXLS(): boolean {
    if (this.#isXLS !== undefined) return this.#isXLS;
    try {
      const isWeChat = this.isWeChatArticle();
      if (!isWeChat) dbg('isXLS: another site');
      this.#isXLS = isWeChat && this.#hasImagePostTraits();
      return this.#isXLS;
    } catch (error) {
      dbg(`isXLS failed: ${error}`);
      return false;
    }
  }

  #hasImagePostTraits(): boolean {
    // Throws when the bridge is absent or its text is no JSON; isXLS catches that and answers
    // false.
    const { root, level1, classes } = JSON.parse(siteGlobals.QZPageBridge!.xlsWebSiteCharacters()) as {
      root: string;
      level1: string;
      classes: string[];
    };
    const post = document.querySelector(root);
    // The first selector without a match decides, and the rest are looked for inside the root.
    // With the defaults, a page that has the root and level1 but no .img_swiper_area gives that
    // selector, hence false.
    const missing = post ? [level1, ...classes].find(selector => !post.querySelector(selector)) : root;
    dbg(missing === undefined ? 'isXLS: an image post' : `isXLS: no ${missing}`);
    return missing === undefined;
  }

  isPemrolu = (): boolean => sharedNotes.test(location.href);
  isWeChatArticle = (): boolean => isSite('weChatArticle');
  isRenmin = (): boolean => isSite('renmin');
  isWeibo = (): boolean => isSite('weibo');
  isTouTiao = (): boolean => isSite('touTiao');
  isZhihu = (): boolean => isSite('zhihu');
  isCSDN = (): boolean => isSite('csdn');
  isBaiduNews = (): boolean => isSite('baiduNews');
  isXuexiQiangGuo = (): boolean => isSite('xuexiQiangGuo');
  isDouyin = (): boolean => isSite('douyin');
  isXiaohongshu = (): boolean => isSite('xiaohongshu');
  isBilibili = (): boolean => isSite('bilibili');
  isCNHealthCare = (): boolean => isSite('cnHealthCare');

  /** Whether the image is large enough, as displayed, for the cover of a card. */
  isValidCoverImage(image: HTMLImageElement): boolean {
    // Used when the bridge can't be read. The limits are inclusive: 252 by 189 passes, 400 by 188
    // doesn't.
    let width = 252;
    let height = 189;
    try {
      width = siteGlobals.QZPageBridge!.coverWidth();
      height = siteGlobals.QZPageBridge!.coverHeight();
    } catch (error) {
      dbg(`no bridge to read the cover size from: ${error}`);
    }
    KOVLog.debug(`isValidCoverImage Width: ${image.width}, height:${image.height}`);
    return image.width >= width && image.height >= height;
  }

  getSiteName(): 'douyin' | 'xiaohongshu' | 'bilibili' | 'other' {
    // Asks the global tests and not this class's own, so without them the answer is "other" on any
    // site.
    const { readability } = siteGlobals;
    if (readability?.isDouyin()) return 'douyin';
    if (readability?.isXiaohongshu()) return 'xiaohongshu';
    return readability?.isBilibili() ? 'bilibili' : 'other';
  }

  getArticleTitle(): string {
    if (this.isXiaohongshu() && siteGlobals.QZPageBridge) {
      try {
        const title = document.querySelector(siteGlobals.QZPageBridge.xiaohongshuTitlePattern());
        if (title) return title.textContent ?? '';
        // Throws when the page has no such element; the catch then lets document.title serve.
        const description = document.querySelector('meta[name="description"]')!.getAttribute('content');
        if (description !== null) return description;
      } catch (error) {
        console.error(error);
      }
    }
    const description = this.isDouyin() ? document.querySelector('.footer > .desc') : null;
    return description?.textContent ?? document.title;
  }

  isXiaohongshuVideoPage(element: Element): boolean {
    return Boolean(this.getVideoSource(element)?.length);
  }

  getVideoSource(element: Element): string[] | undefined {
    try {
      return Array.from(element.querySelectorAll('video'), video => video.getAttribute('src') ?? '').filter(
        Boolean,
      );
    } catch (error) {
      console.error(error);
    }
  }

  findWebPageBasicInfo(skipPattern?: RegExp | string): PageBasicInfo {
    // An empty string means not found yet and lets the fallbacks below run. A null from a meta
    // element without content is kept.
    const info: PageBasicInfo = { title: '', desc: '', cover: '' };
    if (!skipPattern || !this.isSpecificHost(skipPattern)) this.#readMetaElements(info);
    if (info.title === '') info.title = this.getArticleTitle();
    if (info.cover === '' && this.isXiaohongshu()) {
      try {
        const box = document.querySelector<HTMLElement>('.img-box.absolute-fill');
        // Takes what stands in the parentheses, without quotes: url("a.jpg") gives a.jpg.
        const address = box && /\(\s*["']?([^)]*?)["']?\s*\)/.exec(box.style.backgroundImage)?.[1];
        if (address) info.cover = withScheme(address);
      } catch (error) {
        dbg(`no cover in the image box: ${error}`);
      }
    }
    return info;
  }

  #readMetaElements(info: PageBasicInfo): void {
    let matches = 0;
    for (const meta of document.querySelectorAll('meta')) {
      // The anchors keep out longer names such as og:image:width. A later match overwrites an
      // earlier one of the same kind.
      const key = /^(?:og|twitter):(title|description|image)$/.exec(
        meta.getAttribute('property') ?? meta.getAttribute('name') ?? '',
      )?.[1];
      if (key) matches++;
      if (key === 'title') info.title = meta.getAttribute('content');
      else if (key === 'description') info.desc = meta.getAttribute('content');
      else {
        if (key === 'image') info.cover = meta.getAttribute('content');
        if (matches === 3) return;
      }
    }
  }

  onDocReady(callback: () => void): void {
    // After loading, the event may have passed, so a timer stands in. Either way the callback runs
    // after this method has returned.
    if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', callback);
    else setTimeout(callback, 1);
  }

  clickExpandable(): void {
    const expander = document.querySelector<HTMLElement>('.read-more-zhankai');
    dbg(expander ? 'find click more button' : 'no click more button');
    expander?.click();
  }

  /** Calls back once the number of style sheets has stopped changing. */
  onCSSReady(callback: () => void): void {
    let known = document.styleSheets.length;
    dbg(`style sheets: ${known}`);
    const timer = setInterval(() => {
      const { length } = document.styleSheets;
      // Compares with the count 50 ms before: 3, then 5, then 5 again is ready at the second tick,
      // after about 100 ms.
      if (length === known) {
        clearInterval(timer);
        dbg(`style sheets are ready: ${length}`);
        setTimeout(callback, 1);
      }
      known = length;
    }, 50);
  }
}

/**
 * An address without a scheme would depend on the page it came from. Being a const below the
 * class, it can be used only once the module has loaded.
 */
const withScheme = (address: string): string => (address.startsWith('//') ? `https:${address}` : address);
