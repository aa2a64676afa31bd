/*
 * Bundles the commands, plugins and styles for book passages into one feature and passes on what
 * other modules need from this folder. Importing it also has an effect of its own: it registers
 * the dressing for marked paragraphs.
 */
import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { markerParagraphs } from '../base/views/markerParagraphs';
import {
  addPassageCommand,
  bookFragmentCommand,
  removeSummaryCommand,
  summaryCommand,
  updatePageNumberCommand,
  userExperienceCommand,
} from './bookNoteCommands';
import { dressMarkedParagraph } from './markerDressing';
import { markerPlugin } from './markerPlugin';
import { pageNumberPlugin } from './pageNumbers';
import './marker.css';
import './bookCover.css';

export { updateExperienceEditMarks } from './markerClasses';
export { mountBookCover, unmountBookCover } from './mountBookCover';

// Runs once when the module loads, so the dressing is in place before an editor that imports this
// feature draws its paragraphs.
markerParagraphs.dress = dressMarkedParagraph;

/** Passages that a reader marked in a book, with the reader's thoughts on them. */
export const markerFeature: EditorFeature = {
  commands: inUndoSteps({
    summary: summaryCommand,
    removesummary: removeSummaryCommand,
    tovrasil: addPassageCommand,
    updatepagenum: updatePageNumberCommand,
    bookfragment: bookFragmentCommand,
    userexperience: userExperienceCommand,
  }),
  // A function, so the plugins are made when they are asked for and not at import.
  plugins: () => [markerPlugin(), pageNumberPlugin()],
};
