import type { EditorFeature } from '../../base/editor/feature';
import { calloutPlugin } from './calloutPlugin';
import './callout.css';
import './calloutColors.css';

/** Boxes in one of sixteen colours around a few paragraphs. */
export const calloutFeature: EditorFeature = { plugins: () => [calloutPlugin()] };
