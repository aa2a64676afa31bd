import { useState } from 'react';
import { useOpenEdit } from '../../../common/note/useNote';
import { noteLives } from '../../base/editor/noteLives';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';

interface LinkFieldProps {
  link: string;
  onChange: (link: string) => void;
  onLeave: () => void;
}

function LinkField({ link, onChange, onLeave }: LinkFieldProps) {
  const [value, setValue] = useState(link);
  const apply = () => {
    if (value !== link) onChange(value);
  };
  useOpenEdit(noteLives, { write: apply, close: onLeave });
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
        onBlur={() => {
          apply();
          onLeave();
        }}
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
      <LinkField
        key={`${reference}${link}`}
        link={link}
        onChange={changed => onLinkChange?.(changed)}
        onLeave={() => onMouseLeave?.()}
      />
    </div>
  );
}
