import type { EditorFeature } from '../../base/editor/EditorFeature';
import { markerParagraphs } from '../../base/views/markerParagraphs';
import { dressMarkedParagraph } from './markerDressing';
import { markerPlugin } from './markerPlugin';
import './marker.css';
import './bookCover.css';

export { updateExperienceEditMarks } from './markerClasses';
export { mountBookCover, unmountBookCover } from './mountBookCover';

markerParagraphs.dress = dressMarkedParagraph;

/** Passages that a reader marked in a book, with the reader's thoughts on them. */
export const markerFeature: EditorFeature = { plugins: () => [markerPlugin()] };
