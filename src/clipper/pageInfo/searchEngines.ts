/*
 * Builds a table of search engines, keyed by name, in which each entry pairs a pattern for the
 * engine's result addresses with the selectors that read such a page. All patterns but Google's
 * come from one helper that joins a label prefix, a domain and a path; Google's comes from another
 * module. Nothing here touches the document: testing an address and running the selectors is left
 * to the caller.
 */
import { buildGoogleRegEx } from '../utils/addresses';

export interface SearchEngine {
  /** Which addresses are its result pages. */
  regex: RegExp;
  /** The container of the results. */
  content: string;
  /**
   * Selector of the input that holds the query. For Google it picks the hidden input named q, not
   * a visible one.
   */
  searchBox: string;
  /** Titles and snippets: the text that counts. */
  allowedElements: string;
  /** Parts of results whose text never counts. */
  bannedSubelements?: string;
  /** Finds the part of the page's title to keep. */
  titleTrim?: RegExp;
}

/**
 * Domain and path are pieces of a pattern, so their dots must come escaped. Only the start is
 * anchored: Baidu's path "s" matches /s?wd=x and also /search. The Yandex entries pass empty flags
 * and so match lower case only.
 */
const host = (label: string, domain: string, path: string, flags = 'i') =>
  new RegExp(`^https?://${label}${domain}/${path}`, flags);
const oneLabel = '(?:[^/.]+\\.)?';
/**
 * Takes several labels too, as in uk.search.yahoo.com.
 */
const anyLabels = '(?:[^/.]+\\.)*';

/**
 * Makes new entries at each call, so a change to one doesn't reach another caller.
 */
export function searchEngines(): Record<string, SearchEngine> {
  return {
    Baidu: {
      regex: host(oneLabel, 'baidu\\.(?:com|cn)', 's'),
      content: '#container',
      searchBox: 'input[name=wd]',
      allowedElements: "h3.t a[data-click], .f font[size='-1']",
      bannedSubelements: 'span.g, .m, .c',
      titleTrim: /^(.+)_百度搜索/,
    },
    Bing: {
      regex: host(oneLabel, 'bing\\.com', 'search'),
      content: '#results_container, #b_results',
      searchBox: 'input[name=q]',
      allowedElements: 'div.sb_tlst a, div.sa_mc p, .b_algo h2 a, .b_algo .b_caption p',
    },
    Daum: {
      regex: host('', 'search\\.daum\\.net', 'search'),
      content: '#mArticle .inner_article',
      searchBox: 'input[name=q]',
      allowedElements: '.coll_cont ul .wrap_tit a, .coll_cont ul .f_eb.desc',
      titleTrim: /^(.+)\s\u2013/,
    },
    Google: {
      regex: buildGoogleRegEx(),
      content: '#rso',
      searchBox: 'input[name=q][type=hidden]',
      allowedElements: 'a.l, span.st',
      bannedSubelements: 'span.f',
    },
    Naver: {
      regex: host('', 'search\\.naver\\.com', 'search\\.naver'),
      content: '#content',
      searchBox: 'input[name=query]',
      allowedElements:
        ".type01 dt a, .type01 dd:not(.txt_inline):not(.txt_block):not(.review):not([style*='display:none'])",
      titleTrim: /^(.+)\s:/,
    },
    Yahoo: {
      regex: host(anyLabels, 'yahoo\\.com', '(?:search|s\\?)'),
      content: '#main',
      searchBox: 'input[name=p]',
      allowedElements: '.yschttl.spt[id], .abstr',
    },
    YahooCN: {
      regex: host(anyLabels, 'yahoo\\.cn', '(?:search|s\\?)'),
      content: '.content',
      searchBox: 'input[name=q]',
      allowedElements: 'h3.title a, .desc',
      titleTrim: /^(.+)_网页搜索/,
    },
    YahooJP: {
      regex: host(anyLabels, 'yahoo\\.co\\.jp', '(?:search|s\\?)'),
      content: '#WS2m ul',
      searchBox: 'input[name=p]',
      allowedElements: '#WS2m .hd h3 a, #WS2m .bd p',
      bannedSubelements: '#WS2m .bd p.dlink',
      titleTrim: /「(.+)」/,
    },
    Yandex: {
      regex: host(oneLabel, 'yandex\\.com', 'yandsearch', ''),
      content: '.b-serp2-list.b-serp.i-bem.b-serp_js_inited.b-serp2-list_js_inited',
      searchBox: 'input[name=text]',
      allowedElements: '.b-serp2-item__title-link, .b-serp2-item__text',
      bannedSubelements: '.b-serp2-item__from',
      titleTrim: /^(.+)\s\u2014/,
    },
    YandexRU: {
      regex: host(oneLabel, 'yandex\\.ru', 'yandsearch', ''),
      content: '.b-serp-list',
      searchBox: 'input[name=text]',
      allowedElements: '.b-serp-item__wrapper .b-serp-item__title-link, .b-serp-item__text',
      bannedSubelements: '.b-serp-item__from',
      titleTrim: /^(.+)\s\u2014/,
    },
  };
}
