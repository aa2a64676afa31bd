/**
 * Holds the fixed tag, attribute and host lists that steer detection, and a helper that tests
 * addresses against the hosts. The tag lists are written as one string and split at single spaces
 * into sets, so a double space would add the empty string as a name. initDetect puts this one
 * object on each component it completes, so a change made to it at run time reaches all of them.
 */
const names = (text: string): ReadonlySet<string> => new Set(text.split(' '));

/** What detection reads of the page's vocabulary. Tag lists hold lower-case tag names. */
export const parseOptions = {
  /** Skipped with everything inside. */
  _elements_ignore: names(
    'button input select textarea optgroup command datalist frame frameset noframes style link script noscript canvas applet map marquee area base',
  ),
  /** Written without their own tags. */
  _elements_ignore_tag: names('form fieldset details dir center font span'),
  /** May become the article. */
  _elements_container: names('body article section div td li dd dt'),
  _elements_self_closing: names('br hr img col source embed param iframe'),
  /** Skipped when the layout gives them no place. */
  _elements_visible: names('article section ul ol li dd table tr td div p h1 h2 h3 h4 h5 h6 span'),
  _elements_too_much_content: names('b i em strong h1 h2 h3 h4 h5 td'),
  _elements_link_density: names('div table ul ol section aside header'),
  _elements_floating: names('div table'),
  _elements_above_target_ignore: names('br ul ol dl table'),

  _unskippable_attribute: 'luzenta__unskippable_element',
  _unskippable_attribute_value: 'yes',
  _use_document_title_attribute: 'luzenta__use_document_title_as_article_title',
  _use_document_title_attribute_value: 'yes',

  _elements_keep_attributes: {
    a: ['href', 'title', 'name'],
    img: ['src', 'width', 'height', 'alt', 'title'],
    video: ['src', 'width', 'height', 'poster', 'audio', 'preload', 'autoplay', 'loop', 'controls'],
    audio: ['src', 'preload', 'autoplay', 'loop', 'controls'],
    source: ['src', 'type'],
    object: ['data', 'type', 'width', 'height', 'classid', 'codebase', 'codetype'],
    param: ['name', 'value'],
    embed: ['src', 'type', 'width', 'height', 'flashvars', 'allowscriptaccess', 'allowfullscreen', 'bgcolor'],
    iframe: ['src', 'width', 'height', 'frameborder', 'scrolling'],
    td: ['colspan', 'rowspan'],
    th: ['colspan', 'rowspan'],
  } as Record<string, readonly string[] | undefined>,

  /** Ad networks: an address that holds an entry anywhere belongs to one. */
  _skip_link_from_domain: [
    'doubleclick.net',
    'googleadservices.com',
    'googlesyndication.com',
    'atdmt.com',
    'adnxs.com',
    'advertising.com',
    'adbrite.com',
    'adform.net',
    'serving-sys.com',
    'fastclick.net',
    '.2mdn.net',
    'amazon-adsystem.com',
    'pagead2.google.com',
    'zedo.com',
  ],
  _skip_image_from_domain: [
    'doubleclick.net',
    'googleadservices.com',
    'googlesyndication.com',
    'atdmt.com',
    'adnxs.com',
    'advertising.com',
    'adform.net',
    'serving-sys.com',
    '.2mdn.net',
    'amazon-adsystem.com',
    'adzerk.net',
    'scorecardresearch.com',
    'quantserve.com',
    'tribalfusion.com',
  ],
  _keep_video_from_domain: [
    'youtube.com',
    'youtube-nocookie.com',
    'vimeo.com',
    'hulu.com',
    'flickr.com',
    'yahoo.com',
    '20min.ch',
  ],
};

/**
 * Derived from the object, so a new key is part of the type at once. Attribute lists are looked up
 * by tag and typed as possibly undefined, so a reader has to handle tags without an entry.
 */
export type ParseOptions = typeof parseOptions;

/**
 * True as soon as one entry occurs in the address as plain, case-sensitive text; an empty list
 * gives false. The leading dot in '.2mdn.net' counts too: 's0.2mdn.net' matches, '//2mdn.net/'
 * does not.
 */
export const matchesHost = (address: string, hosts: readonly string[]): boolean =>
  hosts.some(host => address.includes(host));
