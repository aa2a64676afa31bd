/** The settings that the host may override, with the values they have until then. */
const words = (...list: string[]) => list.join('|');
const articleHost = 'mp.weixin.qq.com';

/**
 * Serves both as the settings before init and as the fallback of each call to it, so nothing may
 * change this object in place. What words makes is the source text of a regular expression, such
 * as "rich_pages|wxw-img", to which readers may join more alternatives. An empty entry would leave
 * an alternative that matches every name.
 */
const defaults = {
  weChatPlaceHolderPattern: words('js_img_placeholder', 'wx_widget_placeholder'),
  weChatImagePattern: words('rich_pages', 'wxw-img'),
  nodeReservePattern: words('rich_pages', 'wxw-img'),
  articleIframeSrc: '',
  /** The least size of a cover image, in pixels. */
  coverWidth: 252,
  coverHeight: 189,
  /** 0 Android, 1 iOS, 2 Windows, 3 Mac, 4 backend. */
  platform: 0,
  wechatImageAttributes: [
    'data-ratio',
    'data-src',
    'data-type',
    'data-w',
    'data-index',
    'data-origin-display',
  ] as string[],
  notifyFunc: undefined as ((notification: ClipNotification) => void) | undefined,
  eliminateBackgroundColor: false,
  unlikelyCandidatesPattern: words(
    'combx',
    'comment',
    'community',
    'disqus',
    'extra',
    'foot',
    'header',
    'menu',
    'remark',
    'rss',
    'shoutbox',
    'sidebar',
    'sponsor',
    'ad-break',
    'agegate',
    'pagination',
    'pager',
    'popup',
    'tweet',
    'twitter',
    'vjs-modal',
    'weui-desktop',
    'weui-dialog',
    'wx_profile_card',
    'weibo-top',
    'js_album_keep_read',
    'VipRecommendCard',
    'Recommendations-List',
    'MobilePostItem-Description',
    'rich_media_tool',
  ),
  okMaybeItsACandidatePattern: words(
    'and',
    'article',
    'body',
    'column',
    'main',
    'shadow',
    'js_article',
    'htmlbox',
    'page-content',
    'weibo-main',
    'vq-note',
    'img-content',
    'Post-Main-Mobile',
    'rich_media_area_primary',
    'rich_media_content',
  ),
  positivePattern: words(
    'article',
    'body',
    'content',
    'entry',
    'hentry',
    'main',
    'page',
    'pagination',
    'post',
    'text',
    'blog',
    'story',
    'page-content',
    'js_article',
    'weibo-main',
    'rich_media_content',
  ),
  negativePattern: words(
    'combx',
    'comment',
    'com-',
    'contact',
    'foot',
    'footer',
    'footnote',
    'masthead',
    'media',
    'meta',
    'outbrain',
    'promo',
    'related',
    'scroll',
    'shoutbox',
    'sidebar',
    'sponsor',
    'shopping',
    'tags',
    'tool',
    'widget',
  ),
  unlikelyCandidatesForZhihuPattern: words(
    'HotQuestionsItem-contain',
    'AnswersNavWrapper',
    'Club-PostComments-Wrapper',
    'PinOIABanner-warpper',
  ),
  okMaybeItsACandidateForZhihuPattern: words(
    'QuestionHeader-richContentGrowth',
    'QuestionHeader-content',
    'PinContentItem-wrap',
  ),
  positiveForZhihuPattern: words('PostItem-content'),
  xiaohongshuTitlePattern: '.reds-text.fs18.fw500.title',
  xiaohongshuContentContainerClass: '.content-container',
  xiaohongshuImageGalleryClass: '.image-gallery-container',
  /** JSON text, as are the next two: their readers parse it. */
  otherXhsLikeContentContainerClass: JSON.stringify([
    { host: articleHost, class: '.rich_media_area', id: 'js_content_container' },
  ]),
  otherXhsLikeImageGalleryClass: JSON.stringify([{ host: articleHost, class: '.img_swiper_area' }]),
  xlsWebSiteCharacters: JSON.stringify({
    root: '.share_content_page',
    level1: '.share_content_page_bd',
    classes: ['.img_swiper_area', '.rich_media_area_primary'],
  }),
  ignoreQZStyle: false,
};

export interface ClipNotification {
  clipNotification: { type: 'docReady' };
}

/**
 * Follows from the defaults, so a setting added there is at once a name that init accepts. It
 * needs a cast where its first value says less than its type, as with notifyFunc.
 */
export type BridgeSettings = typeof defaults;

interface MessageHandler {
  postMessage(message: unknown): void;
}

/** The platform's script-message handler of that name, where the page has one. */
export function messageHandler(name: string): MessageHandler | undefined {
  // Browsers without WebKit's message handlers lack these objects; a missing link in the chain
  // gives undefined, and the callers then drop their message.
  const { webkit } = globalThis as { webkit?: { messageHandlers?: Record<string, MessageHandler> } };
  return webkit?.messageHandlers?.[name];
}

/** Carries the host's settings into the page, and the page's one notification to the host. */
export class QZClipperBridge {
  /** All instances share one set of settings. */
  static #settings: BridgeSettings = defaults;

  /**
   * The getters read the static settings when called, so a bridge made before init also gives the
   * new values. A value copied into a field would stay as it was.
   */
  xlsWebSiteCharacters = () => QZClipperBridge.#settings.xlsWebSiteCharacters;
  /**
   * The reader takes malformed text for an empty list, so a bad value costs the extra sites and
   * not the clip.
   */
  otherXhsLikeContentContainerClass = () => QZClipperBridge.#settings.otherXhsLikeContentContainerClass;
  otherXhsLikeImageGalleryClass = () => QZClipperBridge.#settings.otherXhsLikeImageGalleryClass;
  /**
   * Tested against the class of an element, and case counts. A match is removed from the clip
   * unless it is or holds an img.
   */
  weChatPlaceHolderPattern = () => QZClipperBridge.#settings.weChatPlaceHolderPattern;
  weChatImagePattern = () => QZClipperBridge.#settings.weChatImagePattern;
  nodeReservePattern = () => QZClipperBridge.#settings.nodeReservePattern;
  coverWidth = () => QZClipperBridge.#settings.coverWidth;
  coverHeight = () => QZClipperBridge.#settings.coverHeight;
  articleIframeSrc = () => QZClipperBridge.#settings.articleIframeSrc;
  platform = () => QZClipperBridge.#settings.platform;
  /**
   * Hands out the array itself. The clipper strips these attributes from a copied image only after
   * it has read data-src and data-w.
   */
  wechatImageAttributes = () => QZClipperBridge.#settings.wechatImageAttributes;

  /**
   * The host's own function goes first and the message handler is used only without one, so a call
   * sends one notification at most. With neither, nothing happens.
   */
  notifyDocReady(): void {
    const notification: ClipNotification = { clipNotification: { type: 'docReady' } };
    const { notifyFunc } = QZClipperBridge.#settings;
    if (notifyFunc) notifyFunc(notification);
    else messageHandler('notificationHandler')?.postMessage(notification);
  }

  eliminateBackgroundColor = () => QZClipperBridge.#settings.eliminateBackgroundColor;
  unlikelyCandidatesPattern = () => QZClipperBridge.#settings.unlikelyCandidatesPattern;
  okMaybeItsACandidatePattern = () => QZClipperBridge.#settings.okMaybeItsACandidatePattern;
  /**
   * A box whose class or id matches gains a quarter of its weight, and a match of negativePattern
   * takes a quarter away: 100 becomes 125 or 75. Matching both leaves it at 100.
   */
  positivePattern = () => QZClipperBridge.#settings.positivePattern;
  negativePattern = () => QZClipperBridge.#settings.negativePattern;
  unlikelyCandidatesForZhihuPattern = () => QZClipperBridge.#settings.unlikelyCandidatesForZhihuPattern;
  okMaybeItsACandidateForZhihuPattern = () => QZClipperBridge.#settings.okMaybeItsACandidateForZhihuPattern;
  positiveForZhihuPattern = () => QZClipperBridge.#settings.positiveForZhihuPattern;
  /**
   * A CSS selector for querySelector, not a regular expression like the patterns above.
   */
  xiaohongshuTitlePattern = () => QZClipperBridge.#settings.xiaohongshuTitlePattern;
  xiaohongshuContentContainerClass = () => QZClipperBridge.#settings.xiaohongshuContentContainerClass;
  xiaohongshuImageGalleryClass = () => QZClipperBridge.#settings.xiaohongshuImageGalleryClass;
  ignoreQZStyle = () => QZClipperBridge.#settings.ignoreQZStyle;

  /** Takes the host's settings; what a call doesn't name, or names empty, is back at its default. */
  init(args: Partial<BridgeSettings>): void {
    // Walks the names of the defaults, so unknown names in args are dropped. The object is built
    // anew: coverWidth 300 in one call is 252 again after a next call that gives only platform.
    // Because of ||, 0, false and null also fall back, so a setting whose default is true could
    // not be switched off here.
    QZClipperBridge.#settings = Object.fromEntries(
      Object.entries(defaults).map(([name, value]) => [name, args[name as keyof BridgeSettings] || value]),
    ) as BridgeSettings;
  }
}
