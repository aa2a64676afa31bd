import type { EditorFeature } from '../base/editor/EditorFeature';
import { calloutBox } from './calloutBox';
import './callout.css';
import './calloutColors.css';

/** Boxes in one of sixteen colours around a few paragraphs. */
export const calloutFeature: EditorFeature = { boxes: [calloutBox] };
