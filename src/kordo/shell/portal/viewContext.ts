import type { EditorView } from 'prosemirror-view';
import { createContext } from 'react';

/** Gives the components of block views and panels the editing view that they belong to. */
export const viewContext = createContext<{ view: EditorView | null }>({ view: null });
