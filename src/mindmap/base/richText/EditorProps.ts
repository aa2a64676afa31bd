import type { ClipboardEvent, CSSProperties, FocusEvent, KeyboardEvent, ReactElement } from 'react';
import type { CustomStyles } from './blocks';
import type { RichTextEditor } from './RichTextEditor';

export type HotkeyHandler = (event: KeyboardEvent, editor: RichTextEditor) => void;

export interface EditorProps {
  /** HTML; read once, when the editor opens. */
  initialValue?: string;
  /** Selects the host element. */
  root?: string;
  customStyles?: CustomStyles;
  writingMode?: 'horizontal' | 'vertical';
  placeholder?: string;
  showHoverMenu?: boolean;
  showAI?: boolean;
  noteMode?: string;
  currentListType?: number;
  theme?: string;
  platform?: string;
  customHotkeys?: Record<string, HotkeyHandler>;
  customEditorStyles?: CSSProperties;
  customMenuStyle?: CSSProperties;
  onMountEditor?: (editor: RichTextEditor) => void;
  onUnmountEditor?: (editor: RichTextEditor) => void;
  onMenuClick?: (kind: string, value?: unknown) => void;
  onPaste?: (event: ClipboardEvent) => void;
  onBlur?: (event: FocusEvent, editor: RichTextEditor) => void;
  /** Drawn inside the editing context; each gets the editor as its `editor`. */
  children?: ReactElement<{ editor?: RichTextEditor }> | ReactElement<{ editor?: RichTextEditor }>[];
}
