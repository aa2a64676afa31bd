/* The ids and classes of the print version, as style sheets know them. */

export const CONTAINER_ID = 'print-container';
export const HEADER_TITLE_ID = 'header-title';
export const HEADER_TABLE_ID = 'header-table';
export const HEADER_LABEL_CLASS = 'header-table-label';
export const HEADER_TEXT_CLASS = 'header-table-text';
export const PRINT_INSERT_CLASS = 'vq-print';
export const CHECKBOX_CLASS = 'checkbox';
export const CHECKED_CLASS = 'checked';
export const PDF_CLASS = 'pdf';
export const AUDIO_CLASS = 'audio';
export const GENERIC_ATTACHMENT_CLASS = 'generic-attachment';
export const HTML_PRINT_CLASS = 'printing';
