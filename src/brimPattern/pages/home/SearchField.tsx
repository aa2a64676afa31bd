/*
 * Provides the search input in two settings: a narrow header with a cancel button, and a wide bar.
 * The text lives in the gallery state, not in the input, so both show the same search and it
 * survives a change of layout. Each keystroke updates that state, and the pages filter by it.
 */
import { type Ref, useId, useImperativeHandle, useRef } from 'react';
import { TextField } from '../../../common/ui/controls/TextField';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { isTablet } from '../../gallery/deviceKind';
import { updateSearchText } from '../../gallery/galleryActions';
import { t } from '../../gallery/galleryL10n';
import { selectSearchText, useGalleryState } from '../../gallery/galleryState';
import { icons } from '../../looks/icons';
import { SpriteIcon } from '../../looks/SpriteIcon';
import controls from '../controls/controls.module.css';
import { SyncButton } from '../controls/SyncButton';
import classes from './navigation.module.css';
import { useRefresh } from './useRefresh';

/**
 * What a parent may do with the field. The narrow header focuses it within the tap that opens it.
 */
export interface SearchHandle {
  focus(): void;
}

/** The embedded manager follows the same text. */
function SearchBox({ ref }: { ref?: Ref<SearchHandle> }) {
  const searchText = useGalleryState(selectSearchText);
  const input = useRef<HTMLInputElement>(null);
  // Ties the label to its input, so a tap on the search icon focuses the field too, and keeps ids
  // apart if several boxes are mounted.
  const id = useId();
  // Hands out a focus function instead of the element itself; it does nothing while the input
  // isn't mounted.
  useImperativeHandle(ref, () => ({ focus: () => input.current?.focus() }));
  return (
    <label className={classes.search} htmlFor={id}>
      <SpriteIcon svg={commonIcons.search} size={20} />
      <TextField
        id={id}
        ref={input}
        value={searchText}
        placeholder={t('Navbar.search.templates')}
        aria-label={t('Navbar.search.templates')}
        enterKeyHint="search"
        onChange={updateSearchText}
        // Closes the keyboard of a phone.
        onEnter={() => input.current?.blur()}
      />
      {searchText && (
        <button type="button" aria-label={t('Navbar.search.clear')} onClick={() => updateSearchText('')}>
          <SpriteIcon svg={icons.clear} size={18} />
        </button>
      )}
    </label>
  );
}

/** Stands in the header's place while the user searches. */
export const SearchField = ({ onCancel, ref }: { onCancel: () => void; ref?: Ref<SearchHandle> }) => (
  <header className={`${controls.bar} ${classes.searchField}`}>
    <SearchBox ref={ref} />
    <button type="button" className={classes.cancel} onClick={onCancel}>
      {t('Navbar.search.cancel')}
    </button>
  </header>
);

/**
 * The wide row has no page header and so no sync button of its own; tablets get one here.
 */
export function SearchBar() {
  const refresh = useRefresh();
  return (
    <div className={classes.searchBar}>
      <SearchBox />
      {isTablet && <SyncButton onClick={refresh} />}
    </div>
  );
}
