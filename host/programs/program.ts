import type { FC } from 'react';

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

/** What the host app offers to the module of a program. */
export interface HostContext {
  readonly settings: HostSettings;
  /** The open note, with what is still being saved. */
  readonly note: Note | undefined;
  /** The program's window. */
  readonly page: Window & Record<string, any>;
  /** Calls an operation of the page's `VQ`, and shows the call in the panel. */
  call(operation: string, ...args: unknown[]): any;
  notes(): Promise<Note[]>;
  /** Answers whether it is on the disk; if not, it is tried again until it is. */
  saveNote(change: Partial<Note>): Promise<boolean>;
  createNote(note: Partial<Note>): Promise<Note>;
  openNote(guid: string): void;
  /** Keeps a file with the notes, and says how a note refers to it. */
  addResource(file: File): Promise<NoteResource>;
  /** Shows a dialog that the page asks for; resolves with the user's answer. */
  ask(kind: string, request: Record<string, any>): Promise<Record<string, unknown>>;
  /** Reads the note from the page and saves it. */
  saveContent(): Promise<boolean>;
  /** Hands the program's toolbar what it shows. */
  setToolbarState(state: unknown): void;
}

/** One program of the app. A program joins the host by one such module in the list of `programs.ts`. */
export interface HostProgram {
  id: string;
  name: string;
  /** The page's address in the built folder; without one the program has only a `View`. */
  page?(settings: HostSettings): string;
  /** The host objects that the page finds, with their methods. */
  hostObjects: Record<string, string[]>;
  /** The page called a method of a host object. */
  onCall(object: string, method: string, args: any[], host: HostContext): unknown;
  /** Whether the note has changed since this was last asked. */
  hasChanges?(host: HostContext): boolean;
  /** Shows the match of that number, and answers how many there are if the page tells. */
  find?(host: HostContext, text: string, index: number): number | undefined;
  /** What else the app offers for the open page. */
  actions?: { name: string; run: (host: HostContext) => void }[];
  Toolbar?: FC<{ state: any; host: HostContext }>;
  View?: FC<{ host: HostContext }>;
  /** Opened from a note of the shelf, rather than for itself. */
  showsNote: boolean;
  /** The notes that it can show. */
  opens?(note: Note): boolean;
  /** What a new note of this program starts from. */
  newNote?: Partial<Note>;
}
