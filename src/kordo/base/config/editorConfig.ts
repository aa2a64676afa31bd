/*
 * Turns the host's payload into one complete configuration that the page reads from. `init` checks
 * the payload, has `configOf` build a new object with the helpers for fonts, images and the
 * assistant, and puts it in the module's single variable; `getConfig` hands out that same object.
 * Each further `init` replaces it whole, so whoever holds an older one keeps the older values.
 */
import type { AIConfig } from './AIConfig';
import type { ImageConfig, InitConfig } from './initConfig';

/** Stands for the font of a host that names none. */
export const fallbackFontName = '默认字体';

/**
 * With no font named, iOS gets "sans-serif" and other clients the fallback name. For
 * ".AppleSystemUIFont" the font name becomes "-apple-system", while the display name stays as it
 * was unless the host gives one.
 */
function defaultsOf({ env }: InitConfig) {
  const fallback = env.client === 'ios' ? 'sans-serif' : fallbackFontName;
  const font = env.defaultNoteFont || fallback;
  return {
    fontname: font.replace('.AppleSystemUIFont', '-apple-system'),
    fontDisplayName: env.defaultFontDisplayName || font,
    forecolor: env.defaultNoteForeColor || 'rgb(61, 69, 77)',
  };
}

/**
 * Resizing is on if either place says exactly `true`, while `ocr`, `preview` and `rotate` go by
 * truthiness.
 */
function imagesOf({ imageConfig = {}, imageResizing }: InitConfig['rte']) {
  const { path, ocr, preview, resize, rotate, disableImageSave }: ImageConfig = imageConfig ?? {};
  return {
    path: path || 'images',
    ocr: Boolean(ocr),
    preview: Boolean(preview),
    rotate: Boolean(rotate),
    resize: resize === true || imageResizing === true,
    disableImageSave,
  };
}

/** Scenarios and menus name further members. */
type AISettings = AIConfig & { writingInterval: number; notice: string; [named: string]: unknown };

function artificialIntelligenceOf({ aiConfig }: InitConfig['rte']): AISettings {
  // The spread comes first, so that the defaults below win over what it brings in. `??` keeps an
  // interval of 0, which `||` would turn into 20.
  return {
    ...aiConfig,
    clientEnabled: aiConfig?.clientEnabled || false,
    helpMeReadEnabled: aiConfig?.helpMeReadEnabled || false,
    helpMeWriteEnabled: aiConfig?.helpMeWriteEnabled || false,
    aiFormat: aiConfig?.aiFormat || false,
    writingInterval: aiConfig?.writingInterval ?? 20,
    notice: aiConfig?.notice || '',
    aiPPTEnabled: aiConfig?.aiPPTEnabled ?? true,
  };
}

/**
 * Switches that are on by default are compared with false, so a missing one counts as on.
 * `isSabrotel` falls back to the business ID when it is null or missing, but an explicit false
 * stays.
 */
function configOf(option: InitConfig) {
  const { rte, env, user, templates } = option;
  const platform = option.platform ?? {};
  const client = env.client || 'web';
  return {
    activeAfterSetup: rte.active !== false,
    clipboard: { intercept: option.clipboard?.intercept },
    debug: Boolean(option.debug),
    defaults: defaultsOf(option),
    find: option.find ?? {},
    search: option.search,
    images: imagesOf(rte),
    artificialIntelligence: artificialIntelligenceOf(rte),
    aiWriteMode: rte.aiWriteMode || false,
    aiRequestInfo: rte.aiRequestInfo || null,
    locale: rte.locale || 'zh_CN',
    showNoteHeader: rte.showNoteHeader !== false,
    client,
    resourceConfig: { disableResourceSave: rte.resourceConfig?.disableResourceSave },
    selectDateTaskId: option.selectDateTaskId || null,
    includeResourceSimulations: option.includeResourceSimulations,
    preview: option.preview,
    mode: rte.mode,
    printMode: option.printMode || false,
    templates: { enabled: templates?.enabled, url: templates?.url, embedded: templates?.embedded },
    fontPalette: rte.fontPalette || 'system',
    env: {
      isWKWebview: env.isWKWebview,
      userDeviceID: env.userDeviceID,
      osVersion: env.osVersion || '',
      isSabrotel: env.isSabrotel ?? Boolean(user?.businessID),
      margin: { note: { top: env.margin?.note?.top } },
    },
    platform: {
      formDialog: platform.formDialog,
      optionsPopup: platform.optionsPopup,
      confirmAlert: platform.confirmAlert,
      actionNotification: platform.actionNotification,
    },
    /** Dark mode lives in the store: it changes while the page stands. */
    darkmode: false,
    rteUrl: option.realtime?.url,
    watermarkContent: option.watermarkContent,
    topMenuEnabled:
      typeof option.topMenuEnabled === 'boolean'
        ? option.topMenuEnabled
        : ['mac', 'win', 'web'].includes(client),
    components: option.components ?? {},
  };
}

/**
 * Follows from what `configOf` returns, so a member added there is typed here at once.
 */
export type EditorConfig = ReturnType<typeof configOf>;

let config: EditorConfig | undefined;

/** The initialisation payload with its defaults filled in; a setup doesn't change it. */
export const editorConfig = {
  init(option: InitConfig): void {
    // Comes before the assignment, so a refused payload leaves the earlier configuration in place.
    // Even false is refused.
    if (option.rte.darkmode !== undefined)
      throw new Error('darkmode放到opt根节点中，而不放在rte.darkmode中。');
    config = configOf(option);
  },
  /** Nothing before the first `init`; code that runs later may count on it. */
  getConfig: () => config as EditorConfig,
};
