/*
 * Gathers the plugin classes for writing into two lists, commands and listeners. The entries are
 * the classes themselves, not instances, so loading this module constructs no plugin; that is left
 * to whoever takes the lists. An import alone doesn't register a class: it must also stand in one
 * of the lists.
 */
import type { BasePlugin } from '../base/plugins/BasePlugin';
import { AIFormatRequest } from './ai/AIFormatRequest';
import { AIFormatResult } from './ai/AIFormatResult';
import { AIClientEnable, AIConfig } from './ai/aiSwitches';
import { CodeBlock } from './code/CodeBlock';
import { CodeBlockListener } from './code/CodeBlockListener';
import { InsertHorizontalRule } from './code/InsertHorizontalRule';
import { PrintMode } from './export/print/PrintMode';
import { PrintPreview } from './export/print/PrintPreview';
import { NoteHeader } from './export/snapshot/NoteHeader';
import { Snapshot } from './export/snapshot/Snapshot';
import { SnapshotFinish, SnapshotStart } from './export/snapshot/snapshotLayout';
import { ExportWord } from './export/word/ExportWord';
import { Capitalize, Lowercase, Uppercase } from './formatting/caseCommands';
import { DefaultFont } from './formatting/DefaultFont';
import { FontSize } from './formatting/FontSize';
import { ForeColor } from './formatting/ForeColor';
import { Highlight } from './formatting/Highlight';
import { HighlightListener } from './formatting/HighlightListener';
import { PlainText, RemoveFormat, SimpleText } from './formatting/removalCommands';
import { Graph } from './graph/Graph';
import { CreateLink } from './links/CreateLink';
import { Linkinfo } from './links/Linkinfo';
import { LinkListener } from './links/LinkListener';
import { Unlink } from './links/Unlink';
import { Accentuate } from './search/Accentuate';
import { Find } from './search/Find';
import { Search } from './search/Search';
import { SearchResizeListener } from './search/SearchResizeListener';
import { Summary } from './summary/Summary';
import { ApplyTemplate, CreateTemplate } from './templates/templateCommands';

/**
 * Entries must be constructible without arguments. A class such as `CommentListener`, whose
 * constructor takes the editor, doesn't fit this type and would be rejected by the type checker.
 */
type PluginClass = new () => BasePlugin;

/** What changes the looks and the form of what is written. */
export const writingCommands: PluginClass[] = [
  FontSize,
  ForeColor,
  Highlight,
  DefaultFont,
  Capitalize,
  Lowercase,
  Uppercase,
  RemoveFormat,
  SimpleText,
  PlainText,
  CodeBlock,
  InsertHorizontalRule,
  CreateLink,
  Unlink,
  Linkinfo,
  Find,
  Accentuate,
  Search,
  PrintMode,
  PrintPreview,
  NoteHeader,
  SnapshotStart,
  Snapshot,
  SnapshotFinish,
  ExportWord,
  AIFormatRequest,
  AIFormatResult,
  AIClientEnable,
  AIConfig,
  Summary,
  ApplyTemplate,
  CreateTemplate,
  Graph,
];

/**
 * Kept apart from the commands, so a consumer can take either list alone. A feature with both a
 * command and a listener, such as `CodeBlock` and `CodeBlockListener`, needs an entry in each.
 */
export const writingListeners: PluginClass[] = [
  CodeBlockListener,
  HighlightListener,
  LinkListener,
  SearchResizeListener,
];
