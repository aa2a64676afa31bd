import { parentDocument } from '../../base/page/domNodes';

/** A media page keeps a place for the toolbar of the editor that it frames. */
export const parentToolbarPlace = parentDocument()?.getElementById('top-menu-container') ?? null;

/** What the toolbar takes from the top of the page. */
export const toolbarHeight = parentToolbarPlace ? 0 : 48;
