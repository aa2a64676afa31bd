/*
 * Draws one card of related content: a button with title, text and source, and beside it a second
 * one when there is a picture or something to share. Clicks change nothing here; they go to the
 * host as openLink messages. The item's kind and source id decide the classes, the source line and
 * the badge.
 */
import type { MouseEvent } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { HostNotifier } from '../../base/host/hostNotifier';
import type { ContextItem } from '../../base/store/actions';
import { editorIcons } from '../../base/widgets/editorIcons';

const business = 'corvanta.business';
const businessIds = [business, `profile.${business}`];

/**
 * Ids that are missing here serve as icon names themselves. So 'dowjones.wsj' becomes 'wsj' and
 * shows WSJ, while 'techcrunch' needs no entry to show TC. An id with no badge either way gets no
 * image.
 */
const iconNames: { readonly [sourceId: string]: string } = {
  'dowjones.wsj': 'wsj',
  'profile.linkedin': 'linkedin',
  [`profile.${business}`]: 'corvanta-business',
  [business]: 'corvanta-business',
  'profile.factiva': 'factiva',
  'nikkei.bp.business': 'nikkeibp',
  'nikkei.bp.itpro': 'itpro',
  'nikkei.bp.tech': 'techon',
  'nikkei.bp.health': 'health',
};

/** The letters that a source's badge shows, by its icon name. */
const badges = new Map(
  Object.entries({
    factiva: 'F',
    fastcompany: 'FC',
    inc: 'Inc',
    lifehacker: 'LH',
    linkedin: 'L',
    pandodaily: 'PD',
    techcrunch: 'TC',
    theverge: 'V',
    'corvanta-business': 'C',
    wsj: 'WSJ',
    forbes: 'Fb',
    nikkei: 'N',
    nikkeibp: 'BP',
    techon: 'TO',
    itpro: 'IT',
    health: 'H',
  }),
);

/**
 * Five letters stay whole: 'Maria' is kept, 'Johanna' becomes 'Johan...'. Null passes through, and
 * React draws nothing for it.
 */
const shortened = (name: string | null = '') => (name && name.length > 5 ? `${name.slice(0, 5)}...` : name);

function Source({ item: { sourceId, author } }: { item: ContextItem }) {
  const icon = iconNames[sourceId] ?? sourceId;
  const isBlue = businessIds.includes(sourceId);
  return (
    <div className="vq-context-source">
      {badges.has(icon) && (
        <span className={`vq-context-source-img ${icon}`} data-letters={badges.get(icon)} />
      )}
      <span className={isBlue ? 'vq-context-source-text-blue' : undefined}>
        {sourceId === business && shortened(author)}
      </span>
    </div>
  );
}

/**
 * Only notes from the business source get a class for their kind; other notes keep the plain body.
 */
function bodyClass({ thumbnail, kind, sourceId }: ContextItem): string {
  const names = ['vq-context-item-body'];
  if (!thumbnail) names.push('vq-context-wide');
  if (kind === 'news') names.push('vq-context-item-body-one');
  else if (kind === 'note' && sourceId === business) names.push('vq-context-item-body-two');
  else if (kind === 'people') names.push('vq-context-body-italics');
  return names.join(' ');
}

export function ContextCard({ item, shareLabel }: { item: ContextItem; shareLabel?: string }) {
  const { link: href, kind, thumbnail, title, date, author, text, canShare, sourceId } = item;
  // Takes the flag first and returns the click handler, so both buttons share one message format.
  const open = (sharing: boolean) => (_event: MouseEvent) =>
    HostNotifier.send('openLink', { href, module: 'context', kind, sharing });
  // Notes name their source only when it is the business one; the other three kinds always do.
  const hasSource =
    ['news', 'people', 'company'].includes(kind) || (kind === 'note' && sourceId === business);
  return (
    <article className="vq-context-item">
      <button type="button" className="vq-context-open" onClick={open(false)}>
        <span className={`vq-context-item-title ${thumbnail ? '' : 'vq-context-wide'}`}>{title}</span>
        <span className={bodyClass(item)}>
          {date && (
            <span className={kind === 'note' ? 'vq-context-note-date' : 'vq-context-news-date'}>{date}</span>
          )}
          {kind === 'news' ? author && `${date ? '| ' : ''}${author}` : text}
        </span>
        {hasSource && <Source item={item} />}
      </button>
      {(thumbnail || canShare) && (
        <button
          type="button"
          className="vq-context-graphic-clipper"
          onClick={event => {
            // One click sends two messages, the sharing one first, whether the button shows a
            // picture, the share label or both.
            open(true)(event);
            open(false)(event);
          }}
        >
          {thumbnail && (
            <img src={thumbnail} alt="graphic" className={canShare ? 'vq-context-blurred' : ''} />
          )}
          {canShare && (
            <span className={`vq-context-share ${thumbnail ? '' : 'vq-context-solid'}`}>
              <Icon icon={editorIcons.comment} size={16} />
              {shareLabel}
            </span>
          )}
        </button>
      )}
    </article>
  );
}
