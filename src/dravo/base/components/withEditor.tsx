import { type ComponentType, createContext, useContext } from 'react';
import type { Editor } from '../editor/Editor';

/** The editor of the active app; none until there is one. */
export const EditorComponentContext = createContext<Editor | null>(null);

export function withEditor<Props extends { editor?: Editor | null }>(Component: ComponentType<Props>) {
  return function WithEditor(props: Props) {
    return <Component editor={useContext(EditorComponentContext)} {...props} />;
  };
}
