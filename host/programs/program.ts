import type { ReactNode } from 'react';
import type { Ask } from './dialogs';

export interface Note {
  guid: string;
  title: string;
  vqml: string;
  contentClass: string;
  resources: Record<string, NoteResource>;
  updated: number;
  /** Several windows may edit it at once: in the newer editor, or else in the one that is named. */
  shared?: boolean | 'dravo';
}

export interface NoteResource {
  hash: string;
  filename: string;
  mime: string;
  filesize: number;
  url: string;
}

export interface HostSettings {
  client: 'android' | 'ios' | 'mac' | 'win' | 'web';
  locale: 'en' | 'zh_CN' | 'zh_TW';
  darkmode: boolean;
}

export const isMobile = ({ client }: HostSettings) => client === 'android' || client === 'ios';

/** What the host app offers to the module of a program. `Operations` is the page's own word on how it is called. */
export interface HostContext<Operations = unknown> {
  readonly settings: HostSettings;
  /** The open note, with what is still being saved. */
  readonly note: Note | undefined;
  /** The program's window. */
  readonly page: Window;
  /** The page's command object. Each call shows in the panel; a page that isn't there answers nothing. */
  readonly VQ: Operations;
  notes(): Promise<Note[]>;
  /** Answers whether it is on the disk; if not, it is tried again until it is. */
  saveNote(change: Partial<Note>): Promise<boolean>;
  /** Whether no other window has changed the note since this one opened it. */
  isLatest(): Promise<boolean>;
  /** Whether the page of a shared note reaches its room. */
  setConnected(isConnected: boolean): void;
  createNote(note: Partial<Note>): Promise<Note>;
  /** Resolves when it takes the page's place. */
  openNote(guid: string): Promise<unknown>;
  /** The page stays until this is done: a file that is on its way belongs to its note. */
  stayFor(work: Promise<unknown>): void;
  /** Keeps a file with the notes, and says how a note refers to it. */
  addResource(file: File): Promise<NoteResource>;
  /** Shows a dialog that the page asks for; resolves with the user's answer. */
  ask: Ask;
  /** Reads the note from the page and saves it. */
  saveContent(): Promise<boolean>;
  /** Hands the program's toolbar what it shows. */
  setToolbarState(state: unknown): void;
}

/** One program of the app. A program joins the host by one such module in the list of `programs.ts`. */
export interface HostProgram<Operations = unknown, ToolbarState = unknown> {
  id: string;
  name: string;
  /** The page's address in the built folder; without one the program has only a `View`. */
  page?(settings: HostSettings): string;
  /** The host objects that the page finds, with their methods. */
  hostObjects: Record<string, string[]>;
  /** The page called a method of a host object. */
  onCall(object: string, method: string, args: string[], host: HostContext<Operations>): unknown;
  /** Whether the note has changed since this was last asked. */
  hasChanges?(host: HostContext<Operations>): boolean;
  /** Shows the match of that number, and answers how many there are. */
  find?(host: HostContext<Operations>, text: string, index: number): number | Promise<number>;
  /** Changes the colours of the open page; without it the page is loaded anew. */
  setDarkmode?(host: HostContext<Operations>, isDark: boolean): void;
  /** Shows the title that the app gives the open note, which still has its old one. */
  showTitle?(host: HostContext<Operations>, title: string): void;
  /** The title that a note's own text holds. The note is called so until somebody gives it another. */
  titleIn?(vqml: string): string;
  /** What else the app offers for the open page. */
  actions?: { name: string; run(host: HostContext<Operations>): void }[];
  Toolbar?(props: { state?: ToolbarState; host: HostContext<Operations> }): ReactNode;
  View?(props: { host: HostContext<Operations> }): ReactNode;
  /** Opened from a note of the shelf, rather than for itself. */
  showsNote: boolean;
  /** Titles and links of other notes show in it: it is loaded anew when one of them changes on the shelf. */
  showsOthers?: boolean;
  /** The notes that it can show. */
  opens?(note: Note): boolean;
  /** What a new note of this program starts from. */
  newNote?: Partial<Note>;
}
