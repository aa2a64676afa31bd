/*
 * Turns the payload that the host hands over into the one configuration object that the editor and
 * its plugins read. The work has two steps in a fixed order: initRequiredOptions fills missing
 * sections in the payload itself, then initConfig reads those sections without checking for them
 * and builds a new object with defaults. Editor runs both in its constructor and keeps the result
 * as its config.
 */
import { deployment } from '../../../common/deployment';
import type { Auth } from '../../../common/host/Auth';
import type { Cache } from '../../../common/host/Cache';
import type {
  NoteSection,
  RteSection,
  SetupConfig,
  TypedPattern,
} from '../../../common/host/mediator/SetupConfig';
import type { Router } from '../../../common/host/Router';
import { BORDER_COLOR, CELL_PADDING, CELL_WIDTH } from '../structure/tableDefs';
import { type Client, getClient } from './env';
import { featureFlags } from './featureFlags';
import { format } from './format';

/** The host's payload, with what the page adds to it. */
export interface EditorPayload extends SetupConfig {
  /**
   * Editor takes these three straight from the payload into fields of its own; initConfig doesn't
   * copy them.
   */
  cache?: Cache;
  auth?: Auth;
  router?: Router;
}

/** The address under which the Android app serves a note's pictures. */
const androidPath = 'content://com.corvanta.note/images/';

/**
 * Compared whole and with case: 'web.clip7' counts, 'Web.Clip7' doesn't.
 */
const clippedSources = ['Luzenta', 'External', 'web.clip', 'web.clip7'];

/**
 * Makes the named fields required and leaves the others as they were. It reaches one level only,
 * which is why rte below is wrapped once more.
 */
type With<Fields, Name extends keyof Fields> = Fields & Required<Pick<Fields, Name>>;

/** A payload that has every section that the editor reads. */
export interface FilledPayload
  extends With<EditorPayload, 'clipboard' | 'env' | 'note' | 'realtime' | 'user'> {
  rte: With<
    RteSection,
    'imageConfig' | 'layoutManager' | 'resourceConfig' | 'typebehind' | 'locale' | 'darkmode' | 'aiConfig'
  >;
}

/**
 * Writes into the object it was given, so the caller's payload changes too. The assertion lets the
 * compiler accept the same variable as a FilledPayload after the call.
 */
export function initRequiredOptions(payload: EditorPayload): asserts payload is FilledPayload {
  for (const section of ['clipboard', 'env', 'note', 'realtime', 'user'] as const) payload[section] ??= {};
  payload.rte ??= {};
  const { rte } = payload;
  // initConfig reads fields of these directly, so a missing one would throw there.
  for (const section of ['imageConfig', 'layoutManager', 'resourceConfig', 'typebehind'] as const)
    rte[section] ??= {};
  // An empty locale is replaced as well, unlike darkmode below, where a false from the host has to
  // survive.
  rte.locale ||= 'en_US';
  // The rte section's own word wins: false there stays false even if the payload says true.
  rte.darkmode ??= payload.darkmode ?? false;
  // Fills in only for a missing aiConfig; one that is partly filled keeps its gaps.
  rte.aiConfig ??= {
    enabled: false,
    clientEnabled: false,
    aiFormat: false,
    helpMeReadEnabled: false,
    helpMeWriteEnabled: false,
  };
}

/**
 * The source decides two flags: 'Email.x' or 'mail.x' gives isEmail in any case, 'webmail'
 * doesn't, since the pattern is tied to the start. Editor.hasProtectedContent reads both flags.
 */
function noteConfig(note: NoteSection) {
  const { shared, contentClass, guid, notebookGuid, source, sourceURL, sourceApplication, title } = note;
  return {
    shared,
    contentClass,
    guid,
    notebookGuid,
    source,
    sourceURL,
    sourceApplication,
    title,
    newNote: Boolean(note.newNote),
    isWebclip: clippedSources.includes(source ?? ''),
    isEmail: /^e?mail/i.test(source ?? ''),
    isNormalized: note.isNormalized,
  };
}

function typebehindConfig(typebehind: FilledPayload['rte']['typebehind']) {
  // A pattern that the host leaves out is off.
  const on = (name: TypedPattern) => typebehind[name] || false;
  return {
    code: on('code'),
    email: on('email'),
    emoticon: on('emoticon'),
    horizontalrule: on('horizontalrule'),
    inline: on('inline'),
    list: on('list'),
    phone: on('phone'),
    table: on('table'),
    todo: on('todo'),
    url: on('url'),
  };
}

/** The configuration that every plugin reads. */
export function initConfig(payload: FilledPayload) {
  const { env, note, realtime, rte, user } = payload;
  // A shared note gets neither image resizing nor rich links, whatever the host asks for.
  const isRealtime = Boolean(realtime.enabled);
  const { imageConfig } = rte;
  // Content and format are chosen by the same test, so they must change together: a non-empty vqml
  // wins over html. If both are missing, initialContent stays undefined, and Editor puts in the
  // default line without running the content command.
  return {
    accentuate: payload.accentuate || { clearOnClickSelector: 'vq-note' },
    helpMeWriteEnabled: rte.aiConfig.helpMeWriteEnabled,
    helpMeReadEnabled: rte.aiConfig.helpMeReadEnabled,
    clientEnabled: rte.aiConfig.clientEnabled ?? false,
    client: (env.client || getClient()) as Client,
    isWKWebview: Boolean(env.isWKWebview),
    removeWidth: payload.removeWidth,
    clipboard: { intercept: payload.clipboard.intercept || false },
    crypt: { unveilCryptElementOnClick: false, readOnly: rte.cryptReadOnly || false },
    debug: Boolean(payload.debug),
    defaults: {
      html: '<div><br></div>',
      plainTextFont: env.defaultPlainTextFont || 'Courier New',
      richTextFont: env.defaultNoteFont || 'sans-serif',
      richTextFontDisplayName: env.defaultFontDisplayName || 'Default Fontname',
      selectionColor: 'rgb(178, 215, 255)',
      fontSize: env.defaultFontSize,
      fontFamily: '',
      foreColor: 'rgb(0, 0, 0)',
    },
    disableBackgroundPrint: payload.disableBackgroundPrint || false,
    find: payload.find || {},
    images: {
      path: imageConfig.path || 'images',
      annotate: imageConfig.annotate || false,
      preview: imageConfig.preview || false,
      rotate: imageConfig.rotate || false,
      resize: Boolean(imageConfig.resize || rte.imageResizing) && !isRealtime,
      horizontalThreshold: rte.smartMarginThreshold || 0,
      androidPath,
    },
    initialContent: rte.vqml || rte.html,
    initialContentFormat: { format: rte.vqml ? format.VQML : format.CLIENT_HTML },
    locale: rte.locale,
    lookup: payload.lookup === 1,
    multirange: true,
    noNormalize: payload.noNormalize,
    placeholder: rte.placeholder,
    note: noteConfig(note),
    realtime: {
      commenting: realtime.commenting || false,
      enabled: isRealtime,
      undo: featureFlags.read('realtimeundo'),
      url: realtime.url || deployment.collaborationService,
    },
    resourceConfig: { openLinkNotifications: rte.resourceConfig.openLinkNotifications || false },
    richlinks: {
      enabled: Boolean(rte.richLinks) && !isRealtime,
      cacheSupported: rte.richLinkCaching || false,
    },
    smartScrollEnabled: rte.smartScroll,
    stayInEditMode: payload.stayInEditMode !== false,
    style: {
      table: {
        borderCollapse: 'collapse',
        tableLayout: 'fixed',
        cell: {
          width: CELL_WIDTH,
          borderWidth: 1,
          borderColor: BORDER_COLOR,
          borderStyle: 'solid',
          padding: `${CELL_PADDING}px`,
          margin: '0px',
        },
      },
    },
    tasks: payload.tasks || false,
    trackchanges: {
      state: rte.trackStateChanges || [],
      value: rte.trackValueChanges || [],
      enabled: rte.trackEnabledChanges || [],
    },
    typebehind: typebehindConfig(rte.typebehind),
    version: payload.version,
    user: {
      displayName: user.displayName,
      serviceHost: user.serviceHost,
      shardID: user.shardID,
      userID: user.userID,
      isBusiness: user.isBusiness,
    },
    implicitBackspace: payload.implicitBackspace || false,
    biDiEnabled: payload.biDiEnabled,
    biDiUrl: payload.biDiUrl,
    darkmode: rte.darkmode,
    components: payload.components || {},
  };
}

/**
 * Follows from what initConfig returns, so a field added there is typed here too. Its fields stay
 * writable, and Editor needs that: it later overwrites the default color, font size and font
 * family with computed styles.
 */
export type DravoEditorConfig = ReturnType<typeof initConfig>;
