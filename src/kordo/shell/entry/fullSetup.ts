/*
 * Splits a single payload into the settings that the page starts with and the data of the note
 * that is opened in it. The payload type widens the page's settings with the note's own fields,
 * and each of the two functions picks its share. Neither changes the payload, but nested objects
 * are handed on as they are, not copied. A few values, such as `printMode`, go to both sides,
 * while `realtime` is divided between them.
 */
import type { InitConfig } from '../../base/config/initConfig';
import type { BookCover } from '../../base/store/actions';

/** Everything about the page and its note in one payload. */
export interface FullSetupConfig extends InitConfig {
  /**
   * Of the fields added here, only `printMode` also reaches the page's settings. The others are
   * read just for the note.
   */
  rte: InitConfig['rte'] & {
    vqml?: string;
    resources?: object;
    headingConfig?: { folded?: string[] };
    printMode?: boolean;
    aiMode?: boolean;
  };
  realtime: {
    url?: string;
    enabled?: boolean;
    convertToRTE?: boolean;
    yDocLocal?: string;
    yDocRemote?: string;
    commentYDocLocal?: string;
  };
  note?: { guid?: string; contentClass?: string; title?: string; source?: string };
  pageSetting?: { lineHeight?: string | number; paragraphSpacing?: string; titleFontSize?: number };
  bookCover?: BookCover;
}

export function toInitConfig(config: FullSetupConfig): InitConfig {
  // These three must be present, since their fields are read without a check.
  const { rte, env, realtime } = config;
  // Fields are named one by one, so a new one in the payload gets no further until it is added
  // here. Defaults replace only null and undefined: a given false or empty string stays.
  return {
    rte: {
      active: rte.active ?? false,
      cryptReadOnly: rte.cryptReadOnly,
      locale: rte.locale,
      placeholder: '',
      imageConfig: rte.imageConfig,
      imageResizing: false,
      smartMarginThreshold: false,
      fontPalette: '',
      resourceConfig: { disableResourceSave: false },
      aiWriteMode: rte.aiWriteMode,
      aiRequestInfo: rte.aiRequestInfo ?? null,
      showNoteHeader: rte.showNoteHeader,
      mode: rte.mode,
      aiConfig: rte.aiConfig,
    },
    templates: config.templates,
    find: config.find,
    keyboard: config.keyboard,
    realtime: { url: realtime.url },
    darkmode: config.darkmode,
    debug: config.debug,
    platform: config.platform,
    env: {
      client: env.client,
      defaultNoteFont: '',
      defaultFontDisplayName: '',
      defaultNoteForeColor: '',
      defaultFontSize: '',
      isWKWebview: false,
      defaultPlainTextFont: '',
      userDeviceID: env.userDeviceID,
      osVersion: env.osVersion ?? '',
      isSabrotel: env.isSabrotel ?? false,
      margin: env.margin,
    },
    user: config.user,
    clipboard: config.clipboard,
    selectDateTaskId: '',
    includeResourceSimulations: config.includeResourceSimulations ?? false,
    topMenuDisabled: true,
    topMenuEnabled: false,
    watermarkContent: config.watermarkContent ?? '',
    printMode: rte.printMode,
    preview: config.preview,
    search: '',
    components: { counter: config.components?.counter ?? false },
  };
}

/** The note's part of the payload, as the mediator's `setup` takes it. */
export function toSetupOption({ rte, realtime, note, pageSetting, bookCover }: FullSetupConfig) {
  // These four are handed on only if `enabled` is exactly true. Otherwise the note gets no
  // `realtime` at all, even where documents were given.
  const { convertToRTE, yDocLocal, yDocRemote, commentYDocLocal } = realtime;
  return {
    guid: note?.guid ?? '',
    contentClass: note?.contentClass ?? '',
    title: note?.title ?? '',
    source: note?.source ?? '',
    vqml: rte.vqml ?? '',
    editable: rte.active,
    imageConfig: { annotate: true },
    flatten: true,
    lineHeight: pageSetting?.lineHeight,
    paragraphSpacing: pageSetting?.paragraphSpacing,
    titleFontSize: pageSetting?.titleFontSize,
    headingConfig: rte.headingConfig,
    resources: rte.resources,
    realtime:
      realtime.enabled === true ? { convertToRTE, yDocLocal, yDocRemote, commentYDocLocal } : undefined,
    bookCover,
    biDiEnabled: false,
    biDiUrl: '',
    aiMode: rte.aiMode,
    printMode: rte.printMode,
  };
}
