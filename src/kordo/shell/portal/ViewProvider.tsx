/*
 * Passes the editing view, or null, to the components below it through viewContext.
 */
import type { EditorView } from 'prosemirror-view';
import type { ReactNode } from 'react';
import { viewContext } from './viewContext';

export const ViewProvider = ({ view, children }: { view: EditorView | null; children: ReactNode }) => (
  <viewContext.Provider value={{ view }}>{children}</viewContext.Provider>
);
