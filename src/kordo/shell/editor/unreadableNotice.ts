import { kordoL10n } from '../../base/l10n/localizer';
import classes from './unreadableNotice.module.css';

let notice: HTMLElement | undefined;

/** Stands in the note's place while its markup can't be shown. */
export function showUnreadableNotice(): void {
  notice ??= document.createElement('div');
  notice.className = classes.notice;
  notice.setAttribute('role', 'alert');
  notice.textContent = kordoL10n.t('Note unreadable');
  document.getElementById('vq-note')?.before(notice);
}

export function hideUnreadableNotice(): void {
  notice?.remove();
}
