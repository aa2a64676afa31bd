import { StringTable } from '../base/texts/StringTable';

/** The mind map's texts. */
export const i18n = new StringTable();
