/** Sites whose clipped pages are wider than a note: a setting of the service. */
const clipNoteSites = ['reader.corvanta.com', 'articles.corvanta.com', 'news.corvanta.com'];
/** The one that lays its pages out with fixed margins. */
const wideLayoutSite = 'news.corvanta.com';

interface NoteSource {
  source?: string;
  sourceURL?: string;
}

export const isClipNote = ({ sourceURL }: NoteSource): boolean =>
  clipNoteSites.some(site => sourceURL?.includes(site));

/**
 * Takes one declaration with its semicolon and a space on either side, so the rest stays joined:
 * color: red; width: 600px; height: 5px becomes color: red; height: 5px. The name is matched
 * whole, which spares max-width.
 */
const declaration = / ?([\w-]+)\s*:[ \da-z][^;"']*;? ?/gi;
const withoutWidths = (style: string) =>
  style.replace(declaration, (all, name) => (/^(?:min-)?width$/i.test(name) ? '' : all));
const imageStyle = 'max-width: 100%; height: auto; object-fit: contain;';
/**
 * Looks only at the end of the style, where no later declaration can override it. So adapting a
 * page twice adds the image style once.
 */
const fitsAlready = /max-width:\s*100%;\s*height:\s*auto;\s*object-fit:\s*contain;\s*$/;
const fixedLayout =
  /(?:padding-right:\s*(?:321|310)px|margin-left:\s*50%|padding-left:\s*275px|left:\s*-480px);?/g;
const styleAttribute = /(\sstyle\s*=\s*)(["'])(.*?)\2/is;

/**
 * A tag without a style attribute comes back unchanged, even an image.
 */
const mapStyle = (tag: string, change: (style: string) => string) =>
  tag.replace(styleAttribute, (_, name, quote, style) => name + quote + change(style) + quote);

const isImage = (tag: string) => /^<img\b/i.test(tag) || /\stype\s*=\s*["']image\//i.test(tag);

function adaptTag(tag: string, name: string): string {
  if (/^(?:img|vq-media)$/i.test(name) && isImage(tag))
    return mapStyle(tag, style =>
      fitsAlready.test(style) ? style : `${style}${style.endsWith(';') ? '' : ';'}${imageStyle}`,
    );
  // Columns and cells keep their widths, which hold a table's proportions.
  return /^(?:col|td)$/i.test(name) ? tag : mapStyle(tag, withoutWidths);
}

/** Lets a clipped page take the note's width. */
export function adaptClipNote(markup: string, note: NoteSource): string {
  const adapted = markup.replace(/<([a-z][\w-]*)\b[^>]*>/gi, adaptTag);
  return note.sourceURL?.includes(wideLayoutSite) ? adapted.replace(fixedLayout, '') : adapted;
}
