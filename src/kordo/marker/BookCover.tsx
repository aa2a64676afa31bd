/*
 * Draws a card from the store's `bookCover` and sends the host a message when its buttons are
 * pressed. The flags in that value decide whether the card can be opened, and the details given
 * decide between the full and the small layout. Nothing is changed here: edits are left to the
 * host, and the card follows the store.
 */
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { platform } from '../base/config/platform';
import { HostNotifier } from '../base/host/hostNotifier';
import { kordoL10n } from '../base/l10n/localizer';
import { useStoreValue } from '../base/store/useStoreValue';

/**
 * Zero counts as given; an empty string, null and undefined do not.
 */
const isGiven = (value: unknown) => !!value || value === 0;

/** The card of the book that a note is about. */
export function BookCover() {
  const cover = useStoreValue(state => state.bookCover);
  const isDark = useStoreValue(state => state.client.darkmode);
  // Must stay below the hooks, as React needs the same hooks in each render, with a cover or
  // without.
  if (!cover) return null;
  const { img, title, noBorderRadius, isShareNote, isShorthand, inRecycleBin } = cover;
  // The labels serve as translation keys and as React keys, so they must differ from one another.
  const details: [label: string, value: unknown][] = [
    ['Author', cover.author],
    ['Press', cover.publishHouse],
    ['Publication date', cover.publishTime],
  ];
  // One given value is enough to show all three rows; those without a value then get the `missing`
  // text.
  const hasDetails = details.some(([, value]) => isGiven(value));
  // Any one of these flags removes the button that opens the list, and its arrow. The pencil
  // button is still rendered.
  const isFixed = !!(isShareNote || isShorthand || noBorderRadius || inRecycleBin);
  const names = [
    'book-cover-wrap',
    noBorderRadius && 'no-border-radius',
    isDark && 'dark-mode',
    isFixed && 'hide-right-btn',
    !noBorderRadius && !hasDetails && 'small-size',
  ];
  const showBooks = () => {
    HostNotifier.send('showtovrasillist', {});
    analyticsHelper('', 'books_block', 'qz_marker');
  };
  const missing = kordoL10n.t(platform.getIsMobileClient() ? 'To be Added' : 'None Msg');
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the focus to the note.
    <div className={names.filter(Boolean).join(' ')} onMouseDown={event => event.preventDefault()}>
      {!isFixed && (
        <button type="button" className="book-cover-button" aria-label={title} onClick={showBooks} />
      )}
      <div className="book-img">{img && <img src={img} alt="" />}</div>
      <div className="book-msg">
        <div className={`book-title-wrap ${hasDetails ? 'has-sibling' : ''}`}>
          <span className="book-title">{title}</span>
          <button
            type="button"
            className="title-right-btn"
            aria-label={title}
            onClick={() => HostNotifier.send('editbookcover', {})}
          >
            <Icon icon={commonIcons.pencil} size={18} />
          </button>
        </div>
        {hasDetails &&
          details.map(([label, value]) => (
            <div key={label} className="book-msg-row">
              <span>{`${kordoL10n.t(label)}：`}</span>
              <span className={isGiven(value) ? '' : 'to-be-added'}>
                {isGiven(value) ? String(value) : missing}
              </span>
            </div>
          ))}
      </div>
      {!isFixed && (
        <span className="list-btn">
          <Icon icon={commonIcons.chevronRight} size={18} />
        </span>
      )}
    </div>
  );
}
