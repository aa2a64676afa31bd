import { queryFirst } from './dom';

const main = 'main, [role=main]';

/** Selects the list of all others beside a mail that is read. In articles, sliders of pictures have the same role. */
export const mailList = (page: Document | Element) =>
  queryFirst(page, main) ? `[role=listbox]:not(:is(${main}) *)` : ':not(*)';
