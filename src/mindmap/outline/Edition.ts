import type { ComponentType } from 'react';
import type { HotkeyHandler } from '../base/richText/EditorProps';
import type { RichTextEditor } from '../base/richText/RichTextEditor';

/** In what the outline of the mind map page and the one that stands alone differ. */
export interface Edition {
  /** Its nodes have a plain name and a link: no formats, icons or images. */
  isStandalone: boolean;
  /** The desktop's tools. */
  Tools: ComponentType;
  pressEnter(id: string, editor: RichTextEditor): void;
  /** False leaves the key to the editor. */
  handlePressDelete(id: string, editor: RichTextEditor): boolean;
  /** Keys that act otherwise here. */
  keys?(id: string): Record<string, HotkeyHandler>;
  /** What the browser pastes or drops into a text. */
  paste(editor: RichTextEditor, data: DataTransfer): void;
}
