/*
 * Creates a ProseMirror plugin key, once, when the module is loaded.
 */
import { PluginKey } from 'prosemirror-state';

export const mathBlockKey = new PluginKey('mathBlock');
