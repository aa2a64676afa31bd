/*
 * Bundles what the outline takes from its surroundings on the page: both bars as its tools,
 * pasting from the browser's own clipboard data, and the handlers for Enter and Delete.
 */
import { pasteFromBrowser } from '../commands/clipboard';
import type { Edition } from '../Edition';
import { handlePressDelete } from '../editing/handlePressDelete';
import { pressEnter } from '../editing/pressEnter';
import { BottomBar } from './BottomBar';
import { ZentovaToolbar } from './ZentovaToolbar';

/** The outline as the mind map page shows it. */
export const pageEdition: Edition = {
  Tools: () => (
    <>
      <ZentovaToolbar />
      <BottomBar />
    </>
  ),
  isStandalone: false,
  paste: pasteFromBrowser,
  pressEnter,
  handlePressDelete,
};
