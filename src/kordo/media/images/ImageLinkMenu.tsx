import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { TextField } from '../../../common/ui/controls/TextField';
import { noteLives } from '../../base/editor/noteLives';
import { kordoL10n } from '../../base/l10n/localizer';
import type { ImageLinkMenuState } from '../../base/store/slices/popovers/imageLinkMenu';
import { useStoreValue } from '../../base/store/useStoreValue';

interface LinkFieldProps {
  link: string;
  isPressed?: boolean;
  onChange: NonNullable<ImageLinkMenuState['onLinkChange']>;
  onLeave: () => void;
}

function LinkField({ link, isPressed, onChange, onLeave }: LinkFieldProps) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (isPressed) field.current?.focus();
  }, [isPressed]);
  const [typed, setTyped] = useState<string>();
  /** What the note has got of it on the way, and what it had before. */
  const written = useRef<{ text: string; before: string }>(undefined);
  const write = (text: string) => {
    if (text === (written.current?.text ?? link)) return;
    written.current = { text, before: written.current?.before ?? link };
    onChange(text, true);
  };
  const value = typed ?? link;
  const finish = () => {
    written.current = { text: value, before: value };
    onChange(value);
  };
  const giveUp = () => {
    const before = written.current?.before ?? link;
    written.current = { text: value, before };
    onChange(before);
  };
  // It goes with its picture, which another may have moved.
  const keep = useEffectEvent(() => write(value));
  useEffect(() => () => keep(), []);
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        finish();
      }}
    >
      <TextField
        ref={field}
        inputMode="url"
        value={value}
        placeholder="https://"
        aria-label={kordoL10n.t('Link')}
        edit={{ lives: noteLives, write, close: onLeave }}
        onChange={setTyped}
        onEnter={finish}
        onEscape={giveUp}
        onBlur={() => {
          write(value);
          onLeave();
        }}
      />
      <button type="submit">{kordoL10n.t('Ok')}</button>
    </form>
  );
}

/** Where a picture leads: the address, below the button that brought the menu up. */
export function ImageLinkMenu() {
  const { position, link, reference, isPressed, onLinkChange, onMouseEnter, onMouseLeave } = useStoreValue(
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
        key={reference}
        link={link}
        isPressed={isPressed}
        onChange={(changed, isWriting) => onLinkChange?.(changed, isWriting)}
        onLeave={() => onMouseLeave?.()}
      />
    </div>
  );
}
