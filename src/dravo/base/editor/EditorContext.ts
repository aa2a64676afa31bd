import type { HostResource } from '../../../common/host/mediator/SetupConfig';
import { createDragState } from '../drag/DragState';
import { createTasksState } from '../tasks/TasksState';
import type { CommentingState } from './CommentingState';
import type { DravoEditorConfig, FilledPayload } from './DravoEditorConfig';
import { isPhoneClient } from './env';
import { featureFlags } from './featureFlags';
import { type ContentFormat, format } from './format';
import type { RealtimeHooks } from './RealtimeLayer';
import { createFeatures, createStatusBar } from './statusBar';

export type ResourceDict = HostResource;

interface FullSize {
  scrollY: number;
  /** The host's view is open. */
  enabled: boolean;
  /** The host hasn't answered yet. */
  pending: boolean;
  owner: string;
  /** In a window of the host's own, of which the page hears no more. */
  isShownByHost: boolean;
}

/** What the plugins of one editor share while it runs. */
export function initContext(
  payload: FilledPayload,
  config: DravoEditorConfig,
  readOnly: boolean,
): EditorContext {
  const context = initialContext(payload, config, readOnly);
  context.statusbar.features = createFeatures(context, config);
  return context;
}

export type EditorContext = ReturnType<typeof initialContext>;

function initialContext(payload: FilledPayload, config: DravoEditorConfig, readOnly: boolean) {
  const { rte, user } = payload;
  const layout = (name: keyof typeof rte.layoutManager) => rte.layoutManager[name] ?? true;
  return {
    commenting: {
      skipSelection: false,
      comments: {},
      threads: {},
      threadPlaceholders: {},
      ui: {},
    } as CommentingState,
    copyPaste: {} as {
      externalContent?: boolean;
      /** What was last taken out of the note. */
      taken?: {
        formOf(html: string): string | null;
        putBack(): boolean;
        unrecorded(draw: () => void): void;
        forget(): void;
      };
    },
    crypt: {
      uniqueIdCounter: 0,
      incrementUniqueId(): number {
        this.uniqueIdCounter += 1;
        return this.uniqueIdCounter;
      },
    },
    dragState: createDragState(),
    format: format.CLIENT_HTML as ContentFormat,
    images: { popoverMenu: featureFlags.read('imagepopovermenu') },
    layoutManager: { list: layout('list'), table: layout('table'), todo: layout('todo') },
    lookup: {
      query: '',
      data: [] as unknown[],
      callback: undefined as ((data: unknown[]) => void) | undefined,
    },
    statusbar: createStatusBar(config, readOnly),
    realtime: {
      connected: false,
      delay: featureFlags.read('realtimedelay'),
      saved: true,
      hooks: {} as RealtimeHooks,
      /** What comes in is the shared note's: no filter adds a line that the others don't have. */
      isDrawing: false,
    },
    /** By hash. */
    resources: rte.resources || {},
    tasks: createTasksState(isPhoneClient(config.client), readOnly),
    typebehind: { undo: featureFlags.read('undotypebehind') },
    user: { authToken: user.authToken, businessAuthToken: user.businessAuthToken },
    isComposing: false,
    fullsize: undefined as FullSize | undefined,
    /** State queries may answer without looking at everything that is selected. */
    isLargeNote: false,
    pastingInPartialTypebehind: false,
  };
}
