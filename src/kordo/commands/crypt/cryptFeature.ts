import type { EditorFeature } from '../../base/editor/feature';
import { cryptCommand } from './cryptCommand';

export const cryptFeature: EditorFeature = { commands: { crypt: cryptCommand } };
