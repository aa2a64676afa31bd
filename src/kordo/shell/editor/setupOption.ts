import { isRecord } from '../../../common/data/isRecord';
import type { BookCover, NoteInformation, RealtimeState } from '../../base/store/actions';

/** The note that the host hands over, with its settings. */
export interface SetupOption {
  guid?: string;
  contentClass?: string;
  title?: string | null;
  source?: string;
  vqml?: string;
  editable?: boolean;
  imageConfig?: { annotate?: boolean };
  flatten?: boolean;
  lineHeight?: string | number;
  paragraphSpacing?: string;
  titleFontSize?: number;
  headingConfig?: { folded?: string[] };
  resources?: NoteInformation['resources'];
  /** Only a real-time note has it. */
  realtime?: RealtimeState;
  bookCover?: BookCover;
  biDiEnabled?: boolean;
  biDiUrl?: string;
  aiMode?: boolean;
  printMode?: boolean;
  saveLogInfo?: boolean;
  /** There when the host hands a whole setup to a page that is initialised already. */
  env?: { client?: string };
}

/**
 * The part of a setup that describes the note. A payload without a note's markup is refused: shown as an
 * empty note, it could be saved over the real one.
 */
export function toSetupNote(option: SetupOption): Partial<NoteInformation> {
  if (!isRecord(option as unknown)) throw new TypeError('the setup is no object');
  const { vqml, realtime, headingConfig, imageConfig } = option;
  if (realtime && !isRecord(realtime)) throw new TypeError('the real-time section is no object');
  if (typeof vqml !== 'string' && !realtime) throw new TypeError('the setup has no note');
  return {
    guid: option.guid,
    contentClass: option.contentClass,
    // Only null says that the host shows the title itself.
    title: option.title === undefined ? '' : option.title,
    source: option.source,
    vqml,
    editable: option.editable ?? true,
    imageAnnotate: imageConfig?.annotate ?? false,
    flatten: option.flatten ?? false,
    lineHeight: option.lineHeight,
    paragraphSpacing: option.paragraphSpacing,
    titleFontSize: option.titleFontSize ?? 28,
    foldedBlocks: Array.isArray(headingConfig?.folded) ? headingConfig.folded : [],
    resources: option.resources,
    bookCover: option.bookCover,
    biDiEnabled: option.biDiEnabled,
    biDiUrl: option.biDiUrl,
    aiMode: option.aiMode ?? false,
  };
}
