/*
 * Draws an encrypted block from its node's attributes: the plain text while it is revealed,
 * otherwise a lock and a fixed row of dots that tells nothing of the text's length. The arrow
 * button appears only for those who can write. It has no click handler of its own; the popover
 * finds it by the class `svgarrowblock`.
 */
import { commonIcons } from '../../common/ui/icons/commonIcons';
import { Icon } from '../../common/ui/icons/Icon';
import { defineIcon } from '../../common/ui/icons/iconSprite';
import { useCanWrite } from '../base/editor/useCanWrite';
import { kordoL10n } from '../base/l10n/localizer';
import type { NodeViewProps } from '../base/views/BaseNodeView';

const lock = defineIcon(
  'crypt-lock',
  '<rect x="5.5" y="10.5" width="13" height="9" rx="2"/><path d="M8.5 10.5V8a3.5 3.5 0 017 0v2.5"/>',
);

/** Encrypted text: a lock with dots, or what it says while it is revealed. */
export function CryptBlock({ node, selected }: NodeViewProps) {
  const canWrite = useCanWrite();
  const { revealed, plaintext } = node.attrs;
  // Conditions that do not hold leave falsy entries here, which are filtered out before the names
  // are joined.
  const names = ['crypt', 'svgbox', selected && 'selected', revealed && 'revealed'];
  const label = kordoL10n.t(revealed ? 'Hide content' : 'Reveal encrypted content');
  return (
    <span className={names.filter(Boolean).join(' ')}>
      {revealed ? (
        <span className="plaintext">{plaintext}</span>
      ) : (
        <>
          <Icon icon={lock} size="1em" />
          <span className="svgdot" aria-hidden="true">
            ••••••
          </span>
        </>
      )}
      {canWrite && (
        <button type="button" tabIndex={-1} className="svgarrowblock" aria-label={label} aria-haspopup="menu">
          <Icon icon={commonIcons.chevronDown} size={12} className="svgarrow" />
        </button>
      )}
    </span>
  );
}
