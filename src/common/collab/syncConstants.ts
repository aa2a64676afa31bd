/** The messages by which shared documents are kept in step, and the origin of what they bring. */
export const MESSAGE_SYNC_STEP1 = 0;
export const MESSAGE_SYNC_STEP2 = 1;
export const MESSAGE_UPDATE = 2;
export const TRANSACTION_ORIGIN_SIGN = 'REMOTE';
