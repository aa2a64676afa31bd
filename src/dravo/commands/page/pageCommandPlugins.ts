import type { BasePlugin } from '../../base/plugins/BasePlugin';
import { Connection } from './Connection';
import { Destroyhighlightbar } from './Destroyhighlightbar';
import { DisplayCounter } from './DisplayCounter';
import { ActiveEditor, SwitchEditor } from './editorChoice';
import { Lookup } from './Lookup';
import { DeleteNote, SyncMetadata, UpdateToken } from './realtimeCommands';
import { SetNoteGuid } from './SetNoteGuid';
import { Shutdown } from './Shutdown';
import { ZoomScale } from './ZoomScale';

/** What the host asks of the page around the note. */
export const pageCommandPlugins: (new () => BasePlugin)[] = [
  DisplayCounter,
  Destroyhighlightbar,
  ZoomScale,
  SwitchEditor,
  ActiveEditor,
  SetNoteGuid,
  Lookup,
  Connection,
  DeleteNote,
  SyncMetadata,
  UpdateToken,
  Shutdown,
];
