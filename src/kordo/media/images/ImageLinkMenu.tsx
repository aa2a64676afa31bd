import { useState } from 'react';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';

function LinkField({ link, onChange }: { link: string; onChange: (link: string) => void }) {
  const [value, setValue] = useState(link);
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        onChange(value);
      }}
    >
      <input
        type="text"
        inputMode="url"
        value={value}
        placeholder="https://"
        aria-label={kordoL10n.t('Link')}
        onChange={event => setValue(event.target.value)}
      />
      <button type="submit">{kordoL10n.t('Ok')}</button>
    </form>
  );
}

/** Where a picture leads: the address, below the button that brought the menu up. */
export function ImageLinkMenu() {
  const { position, link, reference, onLinkChange, onMouseEnter, onMouseLeave } = useStoreValue(
    state => state.imageLinkMenu,
  );
  if (!position) return null;
  return (
    <div
      className="image-link-menu"
      role="dialog"
      aria-label={kordoL10n.t('Link')}
      style={position}
      onMouseEnter={onMouseEnter}
      onMouseLeave={onMouseLeave}
    >
      <LinkField key={`${reference}${link}`} link={link} onChange={changed => onLinkChange?.(changed)} />
    </div>
  );
}
