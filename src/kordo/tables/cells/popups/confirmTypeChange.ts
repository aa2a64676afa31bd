import { kordoL10n } from '../../../base/l10n/localizer';
import { ConfirmDialogHandle } from './ConfirmDialog';

const t = (key: string) => kordoL10n.t(`Tablepopup:clear content ${key}`);

/** Asks whether cells may lose what they hold to a new type of their column. */
export function confirmTypeChange(answered: (isConfirmed: boolean) => void): void {
  const answer = (isConfirmed: boolean) => ({
    onClick() {
      dialog.destroy();
      answered(isConfirmed);
    },
  });
  const dialog = ConfirmDialogHandle.open({
    title: t('title'),
    content: t('desc'),
    okText: t('ok text'),
    cancelText: t('cancel text'),
    okButtonProps: answer(true),
    cancelButtonProps: answer(false),
  });
}
