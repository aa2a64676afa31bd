/** How far a piece of the service's work on a recording is. */
export const ConvertStatus = {
  NOT_START: 'NOT_START',
  IN_PROGRESS: 'IN_PROGRESS',
  FINISHED: 'FINISHED',
  FAIL: 'FAIL',
} as const;
/** The same for what is made of the transcript. */
export const PolishStatus = ConvertStatus;
export type WorkStatus = (typeof ConvertStatus)[keyof typeof ConvertStatus];

/** The kinds of notes with a recording that the page tells apart: any other is like a voice note. */
export const MediaContentClass = { SIMPLE_NOTE: 'SIMPLE_NOTE', VOICE_NOTE: 'VOICE_NOTE' } as const;

export interface MediaStatus {
  convertStatus?: WorkStatus;
  convertCode?: number;
  polishStatus?: WorkStatus;
  polishCode?: number;
  /** Times of the transcription account and of the recording, such as "0:30". */
  remainingDuration?: string;
  audioDuration?: string;
}

export interface MediaData {
  url?: string;
  title?: string;
  id?: string;
  contentClass?: string;
  noteId?: string;
  hash?: string;
  filesize?: number;
  status?: MediaStatus;
}

export interface DialogueEntry {
  /** From 0; also the speaker's id towards the host. */
  speaker: number;
  speakerName?: string;
  time: string;
  content: string;
  startMs: number;
  endMs: number;
}

export interface OriginalContent {
  content: string;
  dialogueData: DialogueEntry[];
}

export interface Margin {
  top?: number;
  bottom?: number;
  left?: number;
  right?: number;
}

/** What the host hands over when it opens a note. */
export interface MediaPageSetup {
  client?: string;
  wjurl?: string;
  protectedResources?: object[];
  mediaData?: MediaData;
  originalContentData?: Partial<OriginalContent>;
  serverUrl?: string;
  auth?: string;
  userId?: string | number;
  serviceLevel?: string | number;
  margin?: Margin;
  lang?: string;
  darkMode?: boolean;
  showTrigger?: boolean;
}
