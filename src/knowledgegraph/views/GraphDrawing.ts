import { trackError } from '../base/analytics';
import type { GraphData, GraphEdge, GraphType, GraphViewSettings } from '../base/graphTypes';
import { changeEdgeType, changeTitles } from '../data/changeGraph';
import { filterGraphData } from '../data/filterGraphData';
import type { GraphRender } from '../render/GraphRender';
import type { GraphViewAction } from '../render/graphViewState';
import type { TitlesMap } from '../store/pageSlice';

/** The scene renderer is most of the page's code: neither the host nor the loading view waits for it. */
export const loadRenderer = () =>
  Promise.all([import('../render/GraphRender'), import('../painter/GraphPainter')]);

export interface GraphCanvasProps extends GraphViewSettings {
  type: GraphType;
  darkmode: boolean;
  propareToUpdateEdges?: GraphEdge[] | null;
  titlesMap?: TitlesMap | null;
  /** A fresh number clears the selection. */
  clearInstruction?: number;
  handleCanvasReady?: () => void;
}

export interface DrawingProps extends GraphCanvasProps {
  /** Parsed. */
  data: GraphData;
  isGraphReady: boolean;
  zoomLevel: number;
  dispatch: (action: GraphViewAction) => void;
}

/** What the host has said of a graph, without what was made of it since. */
const toldOf = ({ nodes = [], edges = [], currentNodeGuid }: GraphData): string =>
  JSON.stringify([
    currentNodeGuid,
    nodes.map(({ nodeGuid, nodeTitle, nodeInternalUrl, tags }) => [
      nodeGuid,
      nodeTitle,
      nodeInternalUrl,
      tags,
    ]),
    edges.map(edge => [edge.sourceNodeGuid, edge.destinationNodeGuid, Number(edge.edgeType)]),
  ]);

/**
 * One canvas view's drawings, one after the other. While one is under way, what the host changes
 * waits: of new data only the last record, of links and titles every one that came after it.
 */
export class GraphDrawing {
  private renderer: GraphRender | null = null;
  private isReady = false;
  /** The record of the current drawing, and the one to draw next. */
  private data: GraphData;
  private waitingData: GraphData | null = null;
  private waitingChanges: (() => void)[] = [];
  private timer?: ReturnType<typeof setTimeout>;

  /** The links and titles among the first props were meant for earlier data. */
  constructor(
    private readonly container: HTMLElement,
    private props: DrawingProps,
    private readonly fail: (error: unknown) => void,
  ) {
    this.data = props.data;
    props.handleCanvasReady?.();
    this.redraw(props.data);
  }

  /** Acts on what has changed. Each command of the host is rendered on its own, so none is passed over. */
  follow(props: DrawingProps): void {
    const before = this.props;
    this.props = props;
    const changed = (...names: (keyof DrawingProps)[]) => names.some(name => props[name] !== before[name]);
    const { propareToUpdateEdges: edges, titlesMap: titles } = props;

    if (changed('clearInstruction')) this.renderer?.getPainter()?.clearHighlightLayerForGlobal();
    if (changed('isGraphReady')) this.isReady = props.isGraphReady;
    if (changed('data')) {
      // A host may say it all again when the user comes back to the graph: they find it as they left it.
      const isNews = props.data.isSetupKnowledgeGraph || toldOf(props.data) !== toldOf(this.data);
      this.waitingData = isNews ? props.data : null;
      this.waitingChanges = [];
    }
    if (edges && changed('propareToUpdateEdges')) this.waitingChanges.push(() => this.updateEdges(edges));
    if (titles && changed('titlesMap')) this.waitingChanges.push(() => this.updateTitles(titles));
    if (changed('darkmode')) this.renderer?.updateTheme(this.theme);
    if (!this.isReady) return;

    if (this.waitingData) {
      this.data = this.waitingData;
      this.waitingData = null;
      this.redraw(this.data);
      return;
    }
    for (const change of this.waitingChanges.splice(0)) change();
    if (changed('keywords', 'enableBiDirectionLink', 'enableUnrelatedNote'))
      this.renderer?.update(this.settings);
    if (changed('zoomLevel')) this.renderer?.zoom(props.zoomLevel);
    if (changed('enableRecommend')) this.updateRecommended();
  }

  destroy(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.clear();
  }

  private get theme() {
    return this.props.darkmode ? 'DARK' : 'LIGHT';
  }

  private get settings(): GraphViewSettings {
    const { keywords, enableRecommend, enableBiDirectionLink, enableUnrelatedNote, isAuthorized } =
      this.props;
    return { keywords, enableRecommend, enableBiDirectionLink, enableUnrelatedNote, isAuthorized };
  }

  private updateEdges(edges: GraphEdge[]): void {
    if (edges[0]) changeEdgeType(this.data.edges ?? [], edges[0]);
    this.renderer?.updateEdge(edges);
  }

  private updateTitles(titles: TitlesMap): void {
    changeTitles(this.data.nodes ?? [], titles);
    this.renderer?.updateTitles(titles);
  }

  /** Showing or hiding recommended links places the notes anew. */
  private updateRecommended(): void {
    const { enableRecommend } = this.props;
    const shown = filterGraphData(this.data, { enableRecommend, keywords: '', enableBiDirectionLink: true });
    this.redraw({ ...this.data, ...shown });
  }

  private redraw(source: GraphData): void {
    this.isReady = false;
    this.props.dispatch({ type: 'graphReadyChange', payload: { isGraphReady: false } });
    this.clear();
    clearTimeout(this.timer);
    // The loading view comes on the screen before the work begins.
    const timer = setTimeout(async () => {
      try {
        const [{ GraphRender }, { GraphPainter }] = await loadRenderer();
        // Something newer may be due by now, or nothing any more.
        if (timer !== this.timer) return;
        this.renderer = new GraphRender({
          type: this.props.type,
          node: this.container,
          theme: this.theme,
          PainterKlass: GraphPainter,
          graphDispatch: this.props.dispatch,
          fail: this.fail,
        });
        this.renderer.draw(source, this.settings);
      } catch (error) {
        this.fail(error);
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
    this.container.replaceChildren();
  }
}
