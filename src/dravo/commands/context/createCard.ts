/*
 * Builds the element for one card: a title, a body, an area for the picture and, for some kinds, a
 * line with the source. The kind decides what the body holds and whether a source is shown, while
 * the thumbnail and canShare decide about the picture. Titles and body texts are decoded from
 * character references and put in as text. The card and its share area each open the same link,
 * and differ in the sharing flag that goes with it.
 */
import type { Content } from '../../base/dom/createElement';
import { inlinePart, opens, part } from './elements';

export interface ContextCard {
  link?: string;
  kind?: string;
  title?: string;
  text?: string;
  thumbnail?: string;
  sourceName?: string;
  sourceId?: string;
  date?: string;
  author?: string;
  canShare?: boolean;
}

const business = 'corvanta.business';

/** Sources whose logo has another name than they. */
const logoNames: Record<string, string> = {
  'dowjones.wsj': 'wsj',
  'profile.linkedin': 'linkedin',
  'profile.corvanta.business': 'corvanta-business',
  [business]: 'corvanta-business',
  'profile.factiva': 'factiva',
  'nikkei.bp.business': 'nikkeibp',
  'nikkei.bp.itpro': 'itpro',
  'nikkei.bp.tech': 'techon',
  'nikkei.bp.medical': 'medical',
};
/**
 * An id from the host becomes a class name for a logo only if it leads to one of these.
 */
const logos =
  'factiva fastcompany inc lifehacker linkedin pandodaily techcrunch theverge corvanta-business wsj forbes nikkei nikkeibp techon itpro medical'.split(
    ' ',
  );

/** The host writes these texts with character references. */
export const decoded = (text = ''): string =>
  new DOMParser().parseFromString(text.replaceAll('<', '&lt;'), 'text/html').documentElement.textContent ??
  '';

function bodyOf({ kind, sourceId, date, author, text, thumbnail }: ContextCard): HTMLElement {
  // The first match wins, so at most one class is added: a note from the business source gets the
  // second, a note from elsewhere none.
  const looks =
    (kind === 'news' && 'vq-context-item-body-one') ||
    (kind === 'note' && sourceId === business && 'vq-context-item-body-two') ||
    (kind === 'people' && 'vq-context-body-italics') ||
    '';
  const day = date && inlinePart(kind === 'note' ? 'vq-context-note-date' : 'vq-context-news-date', date);
  const writer = author && inlinePart('vq-context-author', author);
  // The separator needs both sides; with a date or an author alone there is none.
  const news: Content[] = [day, day && writer ? inlinePart('vq-context-separator', '|') : null, writer];
  const classes = `vq-context-item-body ${thumbnail ? '' : 'vq-context-wide'} ${looks}`;
  // News cards leave out the text, and the other kinds leave out the author.
  return part(classes, ...(kind === 'news' ? news : [day, decoded(text)]));
}

function pictureOf(card: ContextCard, shareLabel: string): HTMLElement {
  const { thumbnail, canShare, link = '#', kind = 'undefined' } = card;
  const area = part('vq-context-graphic-clipper');
  // Without a thumbnail and without sharing the area stays empty, but it is still part of the
  // card.
  if (thumbnail) {
    const image = document.createElement('img');
    image.className = `vq-context-graphic${canShare ? ' vq-context-graphic-blur' : ''}`;
    image.alt = 'graphic';
    image.src = thumbnail;
    area.append(image);
  }
  if (!canShare) return area;
  const classes = `vq-context-graphic-hover ${thumbnail ? '' : 'vq-context-graphic-hover-solid'}`;
  area.append(part(classes, part('vq-context-tallvox'), part('vq-context-share-text', shareLabel)));
  // This area lies within the card, which has a link of its own; this one differs by sharing being
  // true.
  opens(area, { href: link, module: 'context', kind, sharing: true });
  return area;
}

function sourceOf({ sourceId = '', sourceName = '', author = '' }: ContextCard): HTMLElement {
  // An id without an entry is tried as a logo name itself. If logos does not have it either, the
  // source is shown by its text alone.
  const logo = logoNames[sourceId] ?? sourceId;
  const isOurs = [business, 'profile.corvanta.business'].includes(sourceId);
  // One source shows its logo and no name, notes and cards from business show their author, and
  // the rest the name that came with the card.
  const name = sourceId === 'dowjones.wsj' ? '' : sourceId === business ? author : sourceName;
  return part(
    'vq-context-source',
    logos.includes(logo) && part(`vq-context-source-img ${logo}`),
    part(`vq-context-source-text ${isOurs ? 'vq-context-source-text-blue' : ''}`, name),
  );
}

/** A note, an article or a person that has to do with the note. */
export function createCard(card: ContextCard, labels: { chat: string; share: string }): HTMLElement {
  const { link = '#', kind = 'undefined', title, thumbnail, sourceId } = card;
  // An empty title also becomes 'Untitled', which is why the default is not set in the
  // destructuring above, where only undefined would count.
  const heading = part(
    `vq-context-item-title ${thumbnail ? '' : 'vq-context-wide'}`,
    decoded(title || 'Untitled'),
  );
  heading.setAttribute('href', link);
  heading.setAttribute('name', kind);
  // A note names its source only if it comes from business; for the other three kinds the source
  // does not matter.
  const hasSource =
    ['news', 'people', 'company'].includes(kind) || (kind === 'note' && sourceId === business);
  const element = part(
    'vq-context-item',
    heading,
    bodyOf(card),
    pictureOf(card, kind === 'people' ? labels.chat : labels.share),
    hasSource && sourceOf(card),
  );
  opens(element, { href: link, module: 'context', kind, sharing: false });
  return element;
}
