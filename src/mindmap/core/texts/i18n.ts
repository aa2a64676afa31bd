import { StringTable } from './StringTable';

/** The mind map's texts. */
export const i18n = new StringTable();
