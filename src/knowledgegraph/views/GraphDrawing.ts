import { changeEdgeType, changeTitles } from '../data/changeGraph';
import { filterGraphData } from '../data/filterGraphData';
import type { GraphData, GraphEdge, GraphType, GraphViewSettings } from '../data/graphTypes';
import { trackError } from '../host/analytics';
import type { GraphRender } from '../render/GraphRender';
import type { TitlesMap } from '../store/pageSlice';
import type { GraphViewAction } from './graphViewState';

/** The scene renderer is most of the page's code: neither the host nor the loading view waits for it. */
export const loadRenderer = () =>
  Promise.all([import('../render/GraphRender'), import('../painter/GraphPainter')]);

export interface DrawingOptions {
  type: GraphType;
  container: HTMLElement;
  dispatch: (action: GraphViewAction) => void;
  /** As they are when a drawing begins. */
  settings: () => GraphViewSettings;
  isDark: () => boolean;
  /** There is no drawing, and nothing will change that. */
  fail: (error: unknown) => void;
}

/**
 * One canvas view's drawings, one after the other. While one is under way, what the host changes
 * waits: of new data only the last record, of links and titles every one.
 */
export class GraphDrawing {
  private renderer: GraphRender | null = null;
  private isReady = false;
  /** The record of the current drawing, and the one to draw next. */
  private data: GraphData | null = null;
  private waitingData: GraphData | null = null;
  private waitingChanges: (() => void)[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  constructor(private readonly options: DrawingOptions) {}

  setData(data: GraphData): void {
    if (this.isReady || !this.data) this.start(data);
    else this.waitingData = data;
  }

  setReady(isReady: boolean): void {
    this.isReady = isReady;
    if (!isReady) return;
    const data = this.waitingData;
    this.waitingData = null;
    if (data) this.start(data);
    else for (const change of this.waitingChanges.splice(0)) change();
  }

  updateEdges(edges: GraphEdge[]): void {
    this.whenReady(() => {
      const [changed] = edges;
      if (changed) changeEdgeType(this.data!.edges ?? [], changed);
      this.renderer?.updateEdge(edges);
    });
  }

  updateTitles(titles: TitlesMap): void {
    this.whenReady(() => {
      changeTitles(this.data!.nodes ?? [], titles);
      this.renderer?.updateTitles(titles);
    });
  }

  updateSettings(): void {
    if (this.isReady) this.renderer?.update(this.options.settings());
  }

  /** Showing or hiding recommended links places the notes anew. */
  updateRecommended(): void {
    if (!this.isReady || !this.data) return;
    const { enableRecommend } = this.options.settings();
    const shown = filterGraphData(this.data, { enableRecommend, keywords: '', enableBiDirectionLink: true });
    this.redraw({ ...this.data, ...shown });
  }

  /** Recolours the drawing, and the one under way. */
  updateTheme(): void {
    this.renderer?.updateTheme(this.options.isDark() ? 'DARK' : 'LIGHT');
  }

  zoom(level: number): void {
    if (this.isReady) this.renderer?.zoom(level);
  }

  clearSelection(): void {
    this.renderer?.getPainter()?.clearHighlightLayerForGlobal();
  }

  destroy(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.clear();
  }

  private whenReady(change: () => void): void {
    if (this.isReady) change();
    else this.waitingChanges.push(change);
  }

  private start(data: GraphData): void {
    this.data = data;
    this.redraw(data);
  }

  private redraw(source: GraphData): void {
    this.isReady = false;
    this.options.dispatch({ type: 'graphReadyChange', payload: { isGraphReady: false } });
    this.clear();
    clearTimeout(this.timer);
    // The loading view comes on the screen before the work begins.
    const timer = setTimeout(async () => {
      try {
        const [{ GraphRender }, { GraphPainter }] = await loadRenderer();
        // Something newer may be due by now, or nothing any more.
        if (timer !== this.timer) return;
        const { type, container, dispatch, isDark, settings } = this.options;
        this.renderer = new GraphRender({
          type,
          node: container,
          theme: isDark() ? 'DARK' : 'LIGHT',
          PainterKlass: GraphPainter,
          graphDispatch: dispatch,
        });
        this.renderer.draw(source, settings());
      } catch (error) {
        this.options.fail(error);
      }
    });
    this.timer = timer;
  }

  private clear(): void {
    try {
      this.renderer?.destroy();
    } catch (error) {
      trackError({ label: 'error_destroy', segments: { error } });
    }
    this.renderer = null;
    this.options.container.replaceChildren();
  }
}
