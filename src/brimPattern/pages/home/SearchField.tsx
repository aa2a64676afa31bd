import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { t } from '../../shell/galleryL10n';
import { updateSearchText, useGalleryState } from '../../shell/galleryState';
import classes from './home.module.css';

export function SearchField() {
  const searchText = useGalleryState(({ searchField }) => searchField.searchText);
  return (
    <label className={classes.search}>
      <Icon icon={commonIcons.search} size={18} />
      <input
        value={searchText}
        placeholder={t('Navbar.search.templates')}
        aria-label={t('Navbar.search.templates')}
        enterKeyHint="search"
        onChange={event => updateSearchText(event.target.value)}
        onKeyUp={event => {
          // Closes the keyboard of a phone.
          if (event.key === 'Enter') event.currentTarget.blur();
        }}
      />
      {searchText && (
        <button type="button" aria-label={t('Navbar.search.clear')} onClick={() => updateSearchText('')}>
          <Icon icon={commonIcons.close} size={16} />
        </button>
      )}
    </label>
  );
}
