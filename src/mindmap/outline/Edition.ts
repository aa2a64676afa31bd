import type { ComponentType } from 'react';
import type { RichTextEditor } from '../base/richText/RichTextEditor';

/** In what the outline of the mind map page and the one that stands alone differ. */
export interface Edition {
  /** The desktop's tools. */
  Tools: ComponentType;
  hasNodeMenu: boolean;
  pressEnter(id: string, editor: RichTextEditor): void;
  /** False leaves the key to the editor. */
  pressBackspace(id: string, editor: RichTextEditor): boolean;
}
