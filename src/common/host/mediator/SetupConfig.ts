/** In pixels; some hosts write the unit too. */
export type Length = number | string;
type Sides = Partial<Record<'top' | 'right' | 'bottom' | 'left', Length>>;

/** The room that the host's own bars and the keyboard take, and the note's margins. */
export interface HostMargin {
  scroll?: Sides;
  note?: Sides;
  offset?: { height?: Length; width?: Length };
  keyboardOffset?: { height?: Length };
}

interface EnvSection {
  client?: string;
  isSabrotel?: boolean;
  isWKWebview?: boolean;
  margin?: HostMargin;
  defaultNoteFont?: string;
  defaultPlainTextFont?: string;
  defaultFontDisplayName?: string;
  defaultFontSize?: string | number;
}

export interface UserSection {
  userID?: string | number;
  displayName?: string;
  shardID?: string;
  serviceHost?: string;
  accountType?: string;
  authToken?: string;
  businessAuthToken?: string;
  /** The user's team, if any. */
  businessID?: number;
  isBusiness?: boolean;
}

export interface NoteSection {
  guid?: string;
  notebookGuid?: string;
  title?: string;
  contentClass?: string;
  source?: string;
  sourceURL?: string;
  sourceApplication?: string;
  shareKey?: string;
  shared?: boolean;
  newNote?: boolean;
  isNormalized?: boolean;
}

/** A note in the service's markup, or in the client's. */
interface Markup {
  vqml?: string;
  html?: string;
}

type Switches<Name extends string> = Partial<Record<Name, boolean>>;

export type TypedPattern =
  'code' | 'email' | 'emoticon' | 'horizontalrule' | 'inline' | 'list' | 'phone' | 'table' | 'todo' | 'url';

/** What the host tells of a file or a picture of the note. */
export interface HostResource {
  /** The host's own name for a pasted file. */
  id?: string;
  hash?: string | null;
  mime?: string | null;
  /** Names one occurrence: two may show the same file. */
  reference?: string | null;
  url?: string | null;
  filename?: string | null;
  filesize?: string | number | null;
  width?: string | number | null;
  height?: string | number | null;
  [member: string]: unknown;
}

/** The note, and how it is edited. */
export interface RteSection extends Markup {
  /** By hash. */
  resources?: Record<string, HostResource>;
  /** False makes the note read-only. */
  active?: boolean;
  locale?: string;
  darkmode?: boolean;
  placeholder?: string;
  cryptReadOnly?: boolean;
  richLinks?: boolean;
  richLinkCaching?: boolean;
  smartScroll?: boolean;
  smartMarginThreshold?: number;
  imageResizing?: boolean;
  imageConfig?: Switches<'imageClickEvents' | 'annotate' | 'preview' | 'rotate' | 'resize'> & {
    path?: string;
  };
  resourceConfig?: Switches<'openLinkNotifications'>;
  layoutManager?: Switches<'list' | 'table' | 'todo'>;
  typebehind?: Switches<TypedPattern>;
  aiConfig?: Switches<'enabled' | 'clientEnabled' | 'aiFormat' | 'helpMeReadEnabled' | 'helpMeWriteEnabled'>;
  /** The commands that the host's toolbar shows. */
  trackStateChanges?: string[];
  trackValueChanges?: string[];
  trackEnabledChanges?: string[];
}

/** What a host hands to `setup`. It may leave out anything, and say more than is read here. */
export interface SetupConfig extends Markup {
  // Which apps work
  async?: boolean;
  defaultApp?: string;
  enabledApps?: string[];
  lockDefaultApp?: boolean;
  preferredEditor?: string;
  lockEditor?: boolean;

  // The page and its host
  /** Of the element that shows the note. */
  id?: string;
  client?: string;
  env?: EnvSection;
  user?: UserSection;
  /** The versions of the host's native dialogs. */
  platform?: Record<string, unknown>;
  analytics?: boolean;
  darkmode?: boolean;
  debug?: boolean;
  logging?: { level?: string; cachingEnabled?: boolean; maxEntries?: number; purgeLogsOnSetup?: boolean };
  version?: string;

  // The note
  note?: NoteSection;
  rte?: RteSection;
  realtime?: { enabled?: boolean; commenting?: boolean; url?: string };
  /** A contact card. */
  template?: Markup & { contentClass?: string; localization?: Record<string, string> };
  /** A contact card's texts, where its own section has none. */
  localization?: Record<string, string>;
  /** The styles of a contact card's fields give way to the page's. */
  stripStyle?: boolean;

  // What the editor offers
  templates?: { enabled?: boolean; url?: string; embedded?: boolean; id?: string };
  accentuate?: { clearOnClickSelector?: string };
  clipboard?: { intercept?: boolean };
  components?: { counter?: boolean };
  find?: object;
  biDiEnabled?: boolean;
  biDiUrl?: string;
  disableBackgroundPrint?: boolean;
  implicitBackspace?: boolean;
  /** 1: the host looks people up. */
  lookup?: number;
  noNormalize?: boolean;
  removeWidth?: boolean;
  stayInEditMode?: boolean;
  tasks?: boolean;
  watermarkContent?: string;
}
