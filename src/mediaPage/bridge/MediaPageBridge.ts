import { isRecord } from '../../common/data/isRecord';
import { withoutNulls } from '../../common/data/withoutNulls';
import { toObject } from '../../common/host/hostCalls';
import { hostMethod } from '../../common/host/hostSender';
import { withoutSecrets } from '../../common/host/redaction';
import { errorText } from '../../common/log/errorText';
import { getLogger } from '../../common/log/loggers';
import { parseJson } from '../../common/text/parseJson';
import { addressRuns } from '../../common/trust/addresses';
import { fromWindow, receiveMessages } from '../../common/trust/windowMessages';
import { showDark } from '../base/darkTheme';
import { connectSender, sendToAll } from '../base/hostChannels';
import type { MediaData, MediaPageSetup, MediaStatus, OriginalContent } from '../base/mediaRecords';
import { change, mediaState, mediaStore } from '../base/mediaStore';
import { isLanguage, setLanguage } from '../texts/translate';
import { FrameSizer } from './FrameSizer';
import { generateMediaUrl } from './generateMediaUrl';

export interface CommandRecord {
  command: string;
  payload: unknown;
  time: string;
}

export interface MediaPageCommands {
  history: CommandRecord[];
  store: typeof mediaStore;
  iframe(): HTMLIFrameElement | undefined;
  execCommand(command: string, payload?: unknown): boolean;
  VQ?: object;
}

/** The framed editor's command object. */
type EditorCommands = Record<string, ((...args: unknown[]) => unknown) | undefined>;

const log = getLogger('media');
const keptCommands = 100;
const hostObjects = ['noteEditor', 'corvantaClient', 'Corvanta'];
/** What the page puts on its window, and what the host does. */
export const page = globalThis as {
  MP?: MediaPageCommands;
  VQ?: EditorCommands;
};

/** There the host hands every payload over as JSON text. */
const isWindowsClient = () => /\bWindows\b/.test(navigator.userAgent) && 'corvantaClient' in page;

/** The page's own selection, for the clipboard of the host. */
export function selectedContent(): { plain: string; html: string } {
  const selection = getSelection();
  const container = document.createElement('div');
  if (selection?.rangeCount) container.append(selection.getRangeAt(0).cloneContents());
  return { plain: selection?.toString() ?? '', html: container.innerHTML };
}

/**
 * The page's one link to the host and to the editor in its frame. Towards the host the page stands in for an
 * editor: calls go on to the framed one, and what that tells comes back.
 */
export class MediaPageBridge {
  static instance?: MediaPageBridge;
  iframe?: HTMLIFrameElement;
  MP!: MediaPageCommands;
  private readonly sizer = new FrameSizer();
  private isListening = false;
  /** The open note's, as the host knows it. */
  private title?: string;

  constructor() {
    MediaPageBridge.instance = this;
    connectSender(this.forwardToClient);
    this.setupMp();
  }

  setIframe(frame: HTMLIFrameElement): void {
    this.iframe = frame;
  }

  initializeIframe(): void {
    if (!this.iframe) return;
    this.setupMessageListener();
    this.setupVQ();
    this.fireUpAndroid();
    this.forwardToClient({ name: 'ready', info: {} });
  }

  fireUpAndroid(): void {
    hostMethod('noteEditor', 'onWebViewLoaded')?.();
  }

  setupMp(): void {
    this.MP = {
      history: [...(page.MP?.history ?? [])],
      store: mediaStore,
      iframe: () => this.iframe,
      execCommand: (command, payload) => this.execCommand(command, payload),
    };
    page.MP = this.MP;
  }

  private execCommand(command: string, received: unknown): boolean {
    try {
      const seconds = Math.round(performance.now()) / 1000;
      let payload = received;
      if (typeof payload === 'string' && isWindowsClient()) payload = parseJson(payload);
      const shown = received === undefined ? '' : `, ${JSON.stringify(withoutSecrets(payload), null, 2)}`;
      log.info(`[${seconds}s] MP.execCommand("${command}"${shown})`);
      this.MP.history = this.MP.history.slice(-keptCommands);
      this.MP.history.push({ command, payload: received, time: new Date().toLocaleTimeString() });
      if (!Object.hasOwn(this.commands, command)) {
        log.error('未知的command: ', command);
        return false;
      }
      this.commands[command as keyof typeof this.commands](withoutNulls(payload) as never);
      return true;
    } catch (error) {
      log.error(`执行命令 ${command} 时出错:`, errorText(error));
      return false;
    }
  }

  readonly commands = {
    setupMediaPage: (setup: MediaPageSetup) => this.renderMediaPage(setup),
    setMediaData: (data: MediaData) => this.renderMediaData(data, mediaState().serverUrl, mediaState().auth),
    setOriginalContentData: (content: Partial<OriginalContent>) => this.renderOriginalContent(content),
    startEditing: () => {},
    endEditing: () => {},
    setProtectedResources: (resources: unknown) =>
      change('SET_PROTECTED_RESOURCES', Array.isArray(resources) ? resources : []),
    statusChange: (status: MediaStatus) => {
      const { mediaData } = mediaState();
      if (mediaData) this.renderMediaData({ ...mediaData, status });
    },
    darkmodeEnabled: () => this.setDarkMode(true),
    darkmodeDisabled: () => this.setDarkMode(false),
    lang: (lang: unknown) => {
      if (!isLanguage(lang)) {
        log.error('不支持的语言: ', lang);
        return;
      }
      setLanguage(lang);
      change('SET_LANG', lang);
    },
    updateUserInfo: (user: object) => change('UPDATE_USER_INFO', user),
    clear: () => {
      this.closeNote();
      change('RESET_MEDIA_PAGE');
    },
    closeSelectionMenu: () => {
      if (this.hasFrameFocus) this.dropFrameSelection();
    },
  };

  private setDarkMode(isDark: boolean): void {
    showDark(isDark);
    change('SET_DARK_MODE', isDark);
  }

  /** What the framed editor tells meanwhile is heard at once: a message from it comes when the note has gone. */
  private hearAtOnce<Result>(act: () => Result): Result {
    const frame = this.frameWindow as Record<string, unknown> | null | undefined;
    const handlePageEvent = (name: string, info: string) => this.receive({ name, info });
    if (frame) frame.noteEditor = { handlePageEvent };
    try {
      return act();
    } finally {
      if (frame) frame.noteEditor = undefined;
    }
  }

  /** What the framed editor hasn't told yet, the host must hear while it can still read the note. */
  private closeNote(): void {
    const { editor } = this;
    if (!editor?.queryCommandValue) return;
    const ask = (name: string, argument?: object) =>
      parseJson<Record<string, unknown>>(String(editor.queryCommandValue?.(name, argument)));
    try {
      this.hearAtOnce(() => {
        this.tellTitle(editor.queryCommandValue?.('title'));
        if (!ask('changes', { reset: false }).contentChanged) return;
        const { isEmpty } = ask('stats');
        this.forwardToClient({
          name: 'contentChanged',
          info: { isEmpty, module: 'content', fromSyncYDoc: false, fromInitYDoc: false, fromLocalUser: true },
        });
      });
    } catch (error) {
      log.error('The last changes could not be told:', errorText(error));
    }
  }

  private tellTitle(value: unknown): void {
    const known = this.title;
    this.title = undefined;
    const title = String(value ?? '').trim();
    if (known !== undefined && title !== known)
      this.forwardToClient({ name: 'titleChanged', info: { title } });
  }

  renderMediaPage(given: MediaPageSetup): void {
    const { mediaData, serverUrl, auth, wjurl, protectedResources, originalContentData, lang } = given;
    const url = generateMediaUrl(given);
    const setup = url ? { ...given, mediaData: { ...mediaData, url } } : given;
    // Until the next page has loaded, the old one would tell of its note as if it were the next.
    if (this.editor?.cleanup) this.forwardCall('cleanup', []);
    change('SETUP_MEDIA_PAGE', setup);
    if (wjurl && this.iframe && !addressRuns(wjurl)) this.iframe.src = wjurl;
    if (protectedResources?.length) change('SET_PROTECTED_RESOURCES', protectedResources);
    if (setup.mediaData) this.renderMediaData(setup.mediaData, serverUrl, auth);
    if (originalContentData) this.renderOriginalContent(originalContentData);
    if (setup.darkMode === true) showDark(true);
    if (isLanguage(lang)) setLanguage(lang);
  }

  renderMediaData(told: MediaData, serverUrl?: string, auth?: string): void {
    const known = mediaState().mediaData ?? {};
    // Only a title can be empty: elsewhere the host has nothing to say.
    const isSaid = ([name, value]: [string, unknown]) => value !== '' || name === 'title';
    const given: MediaData = Object.fromEntries(Object.entries(told ?? {}).filter(isSaid));
    // Another recording is another file.
    const isOther = known.id && given.id && given.id !== known.id;
    const mediaData = isOther ? { hash: undefined, filesize: undefined, url: undefined, ...given } : given;
    const all = { ...known, ...mediaData };
    // Another kind of note has a view, and with it a frame, of its own.
    if (known.contentClass && all.contentClass !== known.contentClass) this.closeNote();
    const url = generateMediaUrl({ mediaData: all, serverUrl, auth });
    change('SET_MEDIA_DATA', url ? { ...mediaData, url } : mediaData);
  }

  renderOriginalContent({ content, dialogueData }: Partial<OriginalContent>): void {
    const entries = Array.isArray(dialogueData) ? dialogueData.filter(isRecord) : [];
    change('SET_ORIGINAL_CONTENT', { content: content ?? '', dialogueData: entries });
  }

  private get frameWindow(): (Window & { VQ?: EditorCommands }) | null | undefined {
    return this.iframe?.contentWindow as (Window & { VQ?: EditorCommands }) | null | undefined;
  }

  /** None where the frame shows the browser's own page, since the editor's could not be loaded. */
  private get editor(): EditorCommands | undefined {
    try {
      return this.frameWindow?.VQ;
    } catch {
      return undefined;
    }
  }

  private get hasFrameFocus(): boolean {
    return ['content', 'wj'].includes(document.activeElement?.getAttribute('title') ?? '');
  }

  /** One writes in the note from here on. */
  focusNote(): void {
    this.editor?.execCommand?.('focus');
  }

  private dropFrameSelection(): void {
    try {
      this.frameWindow?.getSelection()?.removeAllRanges();
      this.editor?.execCommand?.('resetSelection');
    } catch (error) {
      log.error('The selection could not be reset:', errorText(error));
    }
  }

  /** Installs the page's own `VQ`: every member of it is the framed editor's. */
  setupVQ(): void {
    const forward = (name: string, args: unknown[]) => this.forwardCall(name, args);
    const commands = new Proxy<EditorCommands>(
      {},
      {
        // Whoever waits for the object must not take it for a promise.
        get: (_, name) =>
          typeof name === 'string' && name !== 'then'
            ? (...args: unknown[]) => forward(name, args)
            : undefined,
      },
    );
    page.VQ = commands;
    this.MP.VQ = commands;
  }

  private forwardCall(name: string, args: unknown[]): unknown {
    const command = args[0] as string;
    const [first, second] = args.map(toObject);
    try {
      log.debug('VQ', name);
      const { frameWindow } = this;
      if (!frameWindow) {
        log.error('iframe或contentWindow不可用');
        return;
      }
      const editor = frameWindow.VQ;
      if (!editor?.[name]) {
        log.error(`iframe中未找到VQ.${name}方法`);
        return;
      }
      if (this.filterCommands(command, second)) {
        log.debug(`VQ.${name} stays in the page`, command);
        return;
      }
      if (name === 'setup' || name === 'cleanup') {
        this.closeNote();
        const answer = this.hearAtOnce(() => editor[name]?.(...args));
        this.title = undefined;
        if (name === 'setup') this.learnTitle(first);
        return answer;
      }
      if (name === 'execCommand' && command === 'title') this.learnTitle(second);
      return this.filterCommandResult(name, command, editor[name](...args));
    } catch (error) {
      log.error(`调用VQ.${name}方法时出错:`, errorText(error));
    }
  }

  /** From a record that has it, or as it is. */
  private learnTitle(value: unknown): void {
    this.title = String((isRecord(value) ? value.title : value) ?? '').trim();
  }

  /** True for a call that is the page's own business. */
  filterCommands(command: string, payload?: unknown): boolean {
    if (command === 'setmargin') return true;
    if (command === 'margin') {
      change('SET_MARGIN', (payload as { note?: object } | undefined)?.note);
      return true;
    }
    if (command !== 'copy' || this.hasFrameFocus) return false;
    this.forwardToClient({ name: 'copyToClipboard', info: selectedContent() });
    return true;
  }

  filterCommandResult(method: string, command: string, result: unknown): unknown {
    if (method !== 'queryCommandValue') return result;
    if (command === 'resources') {
      const resources = parseJson(String(result));
      if (!Array.isArray(resources)) throw new TypeError('the resources are no list');
      return JSON.stringify([...resources, ...mediaState().protectedResources]);
    }
    if (command === 'copy' && mediaState().client === 'android') this.dropFrameSelection();
    return result;
  }

  setupMessageListener(): void {
    if (!this.isListening)
      receiveMessages(
        fromWindow(() => this.frameWindow),
        this.receive,
      );
    this.isListening = true;
    const frame = this.frameWindow as Record<string, unknown> | null | undefined;
    if (!frame) return;
    try {
      for (const name of hostObjects) {
        if (!(name in frame)) continue;
        delete frame[name];
        // What a native view puts into every frame may come back.
        if (frame[name]) frame[name] = undefined;
      }
    } catch (error) {
      log.error("The frame keeps the host's objects:", errorText(error));
    }
  }

  private readonly receive = (data: Record<string, unknown>): void => {
    if (data.source) return;
    try {
      const { name } = data;
      const info = parseJson<object>(String(data.info));
      if (typeof name !== 'string') throw new TypeError('a notification without a name');
      if (this.filterNotification(name, info)) this.forwardToClient({ name, info });
    } catch (error) {
      log.error('处理消息时出错:', errorText(error));
    }
  };

  /** Acts on what the framed editor tells; false keeps it from the host. */
  filterNotification(name: string, info: unknown): boolean {
    if (name === 'ready') return false;
    try {
      if (name === 'setupDone') this.fitFrame();
      if (name === 'titleChanged') this.learnTitle(info);
      if (name === 'openLink' && isRecord(info)) this.keepSelection(info);
    } catch (error) {
      log.error(`${name}:`, errorText(error));
    }
    return true;
  }

  private fitFrame(): void {
    const note = this.iframe?.contentDocument?.getElementById('vq-note');
    if (!note || !this.iframe) return;
    if (mediaState().client === 'android') this.editor?.execCommand?.('margin', { note: { top: -12 } });
    this.sizer.start(this.iframe, note);
  }

  /** Pressing a resource makes the host look away from the note: the selection is there again after that. */
  private keepSelection({ action, eventType, module }: Record<string, unknown>): void {
    if (action !== 'open' || eventType !== 'press' || module !== 'resource') return;
    const selection = this.editor?.queryCommandValue?.('selection');
    if (!selection) return;
    const record = parseJson(String(selection));
    setTimeout(() => this.editor?.execCommand?.('selection', record), 200);
  }

  forwardToClient = ({ name, info }: { name: string; info: object }): void => {
    // The framed editor's notifications carry the note: their names are enough here.
    log.debug('to the host:', name);
    sendToAll(name, info);
  };

  /** For debugging: runs again what the host has called. */
  replay(): void {
    const { history } = this.MP;
    console.table(history.map(({ command, time }) => ({ command, time })));
    for (const { command, payload } of [...history]) this.MP.execCommand(command, payload);
  }
}
