import { StringTable } from '../base/texts/StringTable';

/** The outline's texts. */
export const i18n = new StringTable();
