import type { HostResource } from '../../../common/host/mediator/SetupConfig';
import { createDragState } from '../drag/DragState';
import { createTasksState } from '../tasks/TasksState';
import type { CommentingState } from './CommentingState';
import type { DravoEditorConfig, FilledPayload } from './DravoEditorConfig';
import { featureFlags } from './featureFlags';
import { type ContentFormat, format } from './format';
import type { RealtimeHooks } from './RealtimeLayer';
import { createFeatures, createStatusBar } from './statusBar';

/** What the toolbar shows: of each command whether it is on, its value, and whether it can run. */
export interface StyleChange {
  state?: Record<string, boolean>;
  value?: Record<string, unknown>;
  enabled?: Record<string, boolean>;
}

export type ResourceDict = HostResource;

interface FullSize {
  scrollY: number;
  /** The host's view is open. */
  enabled: boolean;
  /** The host hasn't answered yet. */
  pending: boolean;
  owner: string;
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
    analytics: { data: {}, startTime: undefined, timeoutId: undefined, waitUntil: undefined },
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
      taken?: { formOf(html: string): string | null; putBack(): boolean; forget(): void };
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
    hasTempStyles: false,
    images: {
      annotateButton: undefined,
      annotateHoverButton: undefined,
      previewButton: undefined,
      previewHoverButton: undefined,
      rotateButton: undefined,
      rotateHoverButton: undefined,
      popoverMenu: featureFlags.read('imagepopovermenu'),
    },
    inNormalizedRegion: undefined,
    layoutManager: { list: layout('list'), table: layout('table'), todo: layout('todo') },
    lookup: {
      query: '',
      data: [] as unknown[],
      callback: undefined as ((data: unknown[]) => void) | undefined,
    },
    statusbar: createStatusBar(config, readOnly),
    operation: { inNormalizedRegion: undefined, structures: [] },
    pendingTodo: false,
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
    style: { state: {}, value: {}, enabled: {} } as Required<StyleChange> & {
      hasChanges?: boolean;
    },
    tasks: createTasksState(config.client === 'ios' || config.client === 'android', readOnly),
    typebehind: { undo: featureFlags.read('undotypebehind') },
    user: { authToken: user.authToken, businessAuthToken: user.businessAuthToken },
    userConnections: {
      cacheTimestamp: -1,
      cacheKey: undefined,
      items: [],
      _match: undefined as ((query: string) => unknown[]) | undefined,
      match(query: string): unknown[] {
        return this._match?.(query) ?? [];
      },
    },
    isComposing: false,
    fullsize: undefined as FullSize | undefined,
    /** State queries may answer without looking at everything that is selected. */
    isLargeNote: false,
    pastingInPartialTypebehind: false,
  };
}
