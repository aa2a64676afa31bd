import { queryFirst } from './dom';

const main = 'main, [role=main]';

/**
 * Selects the list of all others beside a mail or a conversation that is read. In articles, sliders of pictures have the
 * same role.
 */
export const mailList = (page: Document | Element) =>
  queryFirst(page, main) ? `:is([role=listbox], [role=grid]):not(:is(${main}) *)` : ':not(*)';
