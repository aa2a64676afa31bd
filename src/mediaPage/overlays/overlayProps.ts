import type { WorkStatus } from '../base/mediaRecords';

export interface OverlayProps {
  /** The state and the result code of the piece of work. */
  status?: WorkStatus;
  statusCode?: number;
  showTrigger?: boolean;
  type: 'convert' | 'polish';
  onRetry: () => void;
  /** Hears whether the account was used up. */
  onStartEditing: (isLimited: boolean) => void;
  dialogTitle?: string;
  dialogDescription?: string;
  dialogConfirmText?: string;
  dialogCancelText?: string;
  retryAble?: boolean;
  startEditingAble?: boolean;
  contentClass?: string;
}
