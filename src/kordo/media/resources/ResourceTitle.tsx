/*
 * Shows a resource's name with extension and size, or a text field in its place during a rename.
 * Whether a rename is going on, and what saves or ends it, lies in the Rename object.
 */
import type { Node } from 'prosemirror-model';
import { formatFileSize } from '../../../common/text/formatFileSize';
import { kordoL10n } from '../../base/l10n/localizer';
import { InlineNameInput } from './InlineNameInput';
import type { Rename } from './useRename';

/**
 * Empty for a missing size or 0, so callers can simply test the result.
 */
export const sizeOf = ({ attrs: { filesize } }: Node): string =>
  filesize ? formatFileSize(Number(filesize)) : '';

/** A resource's name, or the field that changes it. */
export function ResourceTitle({ rename, size }: { rename: Rename; size?: string }) {
  const { block, name, ext, isRenaming, start, store, finish } = rename;
  const label = kordoL10n.t('file menu rename');
  // The field edits the name alone: extension and size aren't shown meanwhile.
  if (isRenaming)
    return (
      <InlineNameInput
        block={block}
        value={name}
        label={label}
        onSave={store}
        onInputDone={finish}
        onBlur={finish}
        reopen={start}
      />
    );
  return (
    <span className="resource-title">
      {name || kordoL10n.t('Untitled Attachment')}
      {ext}
      {size && <span className="resource-size">（{size}）</span>}
    </span>
  );
}
