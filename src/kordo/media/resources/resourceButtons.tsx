/*
 * Supplies the small icon buttons on resource blocks. ResourceButton is the common base with a
 * translated name; the other two build on it, one marked by a data attribute and one that notifies
 * the host itself.
 */
import type { ButtonHTMLAttributes } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { editorConfig } from '../../base/config/editorConfig';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { splitFileName } from '../../base/resources/fileTypes';
import { resourceIcons } from './resourceIcons';

export interface ResourceButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  icon: IconSymbol;
  /** The key of its name. */
  label: string;
  size?: number;
}

/**
 * `className` is taken out and appended, so it adds to the base class. The remaining attributes
 * are spread last and can replace `type` or `aria-label`.
 */
export function ResourceButton({
  icon,
  label,
  size = 18,
  className = '',
  ...attributes
}: ResourceButtonProps) {
  return (
    <button
      type="button"
      className={`resource-button ${className}`}
      aria-label={kordoL10n.t(label)}
      {...attributes}
    >
      <Icon icon={icon} size={size} />
    </button>
  );
}

/** A tap on it asks the host for its menu. */
export const MoreButton = () => (
  <ResourceButton icon={commonIcons.more} label="More" size={20} data-attachment-menu="true" />
);

/**
 * Compared exactly, dot included.
 */
const readableByAi = ['.doc', '.docx', '.pdf'];

/** Hands a document to the host's assistant, with what `about` says of it. */
export function AiButton({ filename, about }: { filename?: string; about: (button: Element) => object }) {
  // A function, so the click reads the settings afresh and not as they were at drawing.
  const settings = () => editorConfig.getConfig().artificialIntelligence;
  // A missing extension becomes an empty string, which isn't in the list, so no button is drawn.
  if (!settings().helpMeWriteEnabled || !readableByAi.includes(splitFileName(filename ?? '').ext ?? ''))
    return null;
  return (
    <ResourceButton
      icon={resourceIcons.ai}
      label="qz ai"
      className="aifile"
      onClick={({ currentTarget }) => {
        // `about` is called only at the click, with the button itself, so what it tells is
        // current.
        if (settings().clientEnabled) HostNotifier.send('aiFile', about(currentTarget));
        else HostNotifier.send('aiClientDisabled');
      }}
    />
  );
}
