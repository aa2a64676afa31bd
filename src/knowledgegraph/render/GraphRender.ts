/*
 * Takes a graph record through deduplication, the search for communities and the layout, and then
 * connects a painter's canvas with pan, zoom and keys. draw() only starts this: the painter comes
 * into being in the layout's `complete` callback, and until then updates pass without effect. Zoom
 * events reach the painter and the slider at a limited rate, but the end of a gesture goes through
 * directly. destroy() stops the layout, the timers, the glide and the resize listener, so that
 * none of them works on a painter that is gone.
 */
import { type Selection, select } from 'd3-selection';
import { type D3ZoomEvent, type ZoomBehavior, zoom, zoomTransform } from 'd3-zoom';
import { isFoldedAway } from '../../common/dom/isFoldedAway';
import { debounce } from '../../common/timing/debounce';
import { trackError } from '../base/analytics';
import {
  type GraphData,
  type GraphEdge,
  GraphType,
  type GraphViewSettings,
  isMobileType,
  isTwoWayLinkType,
} from '../base/graphTypes';
import { notify } from '../base/notify';
import { dedupeGraphEdges } from '../data/dedupeGraphEdges';
import { filterGraphData } from '../data/filterGraphData';
import { prepareLayout } from '../layout/LayoutWorker';
import type { DrawnGraph } from '../painter/drawnGraph';
import type { GraphPainter } from '../painter/GraphPainter';
import type { PainterOptions } from '../painter/PainterState';
import { type GraphTheme, selectTheme, type ThemeName } from '../painter/theme';
import type { TitlesMap } from '../store/pageSlice';
import { findCommunities } from './findCommunities';
import type { GraphViewAction } from './graphViewState';
import { pressKey } from './pressKey';
import { SwipeInertia } from './SwipeInertia';
import { initialScale, levelToScale, scaleExtent, scaleToLevel, twoWayLinkScale } from './scale';

export interface GraphRenderOptions {
  type?: GraphType;
  node?: HTMLElement;
  theme?: ThemeName;
  PainterKlass: new (options: PainterOptions) => GraphPainter;
  graphDispatch?: (action: GraphViewAction) => void;
  /** The drawing broke off after `draw` had returned. */
  fail: (error: unknown) => void;
}

type ZoomEvent = D3ZoomEvent<HTMLCanvasElement, unknown>;

/** Turns one graph record into a drawing: communities, layout, painter, pan and zoom. */
export class GraphRender {
  private readonly type: GraphType;
  private readonly isMobile: boolean;
  private readonly node: HTMLElement;
  /** Of the page, as far as the graph has followed it. */
  private size: [width: number, height: number];
  /**
   * The size that the layout is made for. Unlike `size` it never changes, because openingScale()
   * takes the graph's middle from it.
   */
  private readonly width: number;
  private readonly height: number;
  private readonly theme: GraphTheme;
  private readonly PainterKlass: GraphRenderOptions['PainterKlass'];
  private graphDispatch: (action: GraphViewAction) => void;
  private readonly fail: GraphRenderOptions['fail'];
  private readonly layout = prepareLayout();
  /**
   * Its signal takes the resize listener off the window in destroy().
   */
  private readonly ending = new AbortController();
  private timers: ReturnType<typeof setTimeout>[] = [];
  private communities: Map<string, number> | null = null;
  private zoomBehaviour: ZoomBehavior<HTMLCanvasElement, unknown> | null = null;
  private painter: GraphPainter | null = null;
  /** The user has moved or scaled the view: it stays as it was left. */
  private isMoved = false;
  /** The record to draw, and what of it the painter draws. */
  private sourceData: GraphData | null = null;
  private workingData: GraphData | null = null;
  private readonly limitedZoomHandler = debounce((event: ZoomEvent) => this.zoomHandler(event), 16, {
    leading: true,
    maxWait: 16,
  });
  private readonly inertia = new SwipeInertia((dx, dy) => {
    // The swipe is measured on the screen, but translateBy() counts in the graph's own units: at a
    // scale of 2, 10 pixels are 5 units.
    const { k } = this.painter!.transform!;
    this.zoomBehaviour!.translateBy(select(this.painter!.view), dx / k, dy / k);
  });

  constructor(options: GraphRenderOptions) {
    const { type = GraphType.Knowledge, node = document.documentElement, theme = 'LIGHT' } = options;
    this.type = type;
    this.isMobile = isMobileType(type);
    this.node = node;
    // The layout needs a size even while the element is folded away, so the screen's is used until
    // followSize() reads the element's.
    const isAway = isFoldedAway(node);
    this.width = isAway ? screen.width : node.clientWidth;
    this.height = isAway ? screen.height : node.clientHeight;
    this.size = [this.width, this.height];
    // The one shared record, which selectTheme() changes in place. That is why updateTheme()
    // needn't assign it again.
    this.theme = selectTheme(theme);
    this.PainterKlass = options.PainterKlass;
    this.graphDispatch = options.graphDispatch ?? (() => {});
    this.fail = options.fail;
  }

  draw(data: GraphData, settings: GraphViewSettings): void {
    this.sourceData = data;
    const working = dedupeGraphEdges(data);
    this.workingData = working;
    if (!isTwoWayLinkType(this.type))
      this.communities = findCommunities(
        working.nodes.map(node => node.nodeGuid),
        working.edges.map(edge => ({ source: edge.sourceNodeGuid, target: edge.destinationNodeGuid })),
      );
    // Done before the nodes are copied for the layout, so that the copies carry their community
    // too.
    this.assignCommunity(working, this.communities);
    const task = {
      // Records that were drawn before still hold their sprites, which no thread can take.
      nodes: working.nodes.map(node => ({ ...node, gfx: undefined })),
      edges: working.edges.map(edge => ({
        ...edge,
        rect: undefined,
        source: edge.sourceNodeGuid,
        target: edge.destinationNodeGuid,
      })),
      width: this.width,
      height: this.height,
    };
    this.layout.start(task, {
      tick: progress => this.graphDispatch({ type: 'progressChange', payload: { progress } }),
      fail: this.fail,
      complete: (nodes, edges) => {
        // By now draw() has returned and its caller can't catch anything, so errors go to `fail`.
        try {
          this.workingData = dedupeGraphEdges({ ...working, nodes, edges });
          // update() filters this record, so it has to hold the nodes and edges that came back
          // from the layout.
          this.sourceData = { ...data, nodes, edges };
          this.initPainter(data);
          this.painter!.paint(this.workingData as DrawnGraph);
          this.update(settings);
        } catch (error) {
          this.fail(error);
        }
      },
    });
  }

  update(settings: GraphViewSettings): void {
    if (!this.painter || !this.sourceData) return;
    // Filters the full record and not the last result, so that nodes come back when a setting is
    // loosened. A type that neither branch covers keeps its working data.
    if (this.type === GraphType.Knowledge)
      this.workingData = dedupeGraphEdges({
        ...this.sourceData,
        ...filterGraphData(this.sourceData, settings),
      });
    else if (isTwoWayLinkType(this.type)) this.workingData = dedupeGraphEdges(this.sourceData);
    this.painter.update(this.workingData as DrawnGraph, settings);
    const isEmpty = this.workingData!.nodes!.length === 0;
    this.graphDispatch({ type: 'isEmptyChange', payload: { isEmpty } });
  }

  updateEdge(edges: GraphEdge[]): void {
    this.painter?.updateEdge(edges);
  }

  updateTitles(titles: TitlesMap | null): void {
    this.painter?.updateTitles(titles);
  }

  /** Recolours the drawing where it stands. */
  updateTheme(theme: ThemeName): void {
    selectTheme(theme);
    this.painter?.updateTheme();
  }

  /** Scales the view to a level of the slider. */
  zoom(level: number): void {
    // Set by hand, since a scaleTo() from code has no source event by which zoomStartHandler could
    // tell that the user asked for it.
    this.isMoved = true;
    this.later(0, () => {
      if (this.painter) this.zoomBehaviour?.scaleTo(select(this.painter.view), levelToScale(level));
    });
  }

  readonly zoomStartHandler = (event: ZoomEvent): void => {
    // Movements started from code, such as the opening scale or a followed resize, have no source
    // event and don't count as the user's.
    if (event.sourceEvent) this.isMoved = true;
    if (this.isMobile && event.sourceEvent) this.inertia.begin();
    if (this.painter) this.painter.isZooming = true;
  };

  readonly zoomHandler = ({ transform }: Pick<ZoomEvent, 'transform'>): void => {
    this.painter?.zoom(transform);
    const zoomLevelOnlyForSlider = scaleToLevel(transform.k);
    this.graphDispatch({ type: 'changeZoomLevelOnlyForSlider', payload: { zoomLevelOnlyForSlider } });
  };

  /** The last transform of a gesture always arrives, outside the limit. */
  readonly zoomEndHandler = (event: ZoomEvent): void => {
    if (!this.painter) return;
    // A call still waiting would otherwise bring an older transform after the last one.
    this.limitedZoomHandler.cancel();
    this.painter.isZooming = false;
    this.zoomHandler(event);
    // The glide's own translateBy() calls also end in this handler. They have no source event, so
    // a glide doesn't set off another.
    if (this.isMobile && event.sourceEvent) this.doSwipeAnimation();
  };

  doSwipeAnimation(): void {
    this.inertia.release();
  }

  destoryTween(): void {
    this.inertia.stop();
  }

  assignCommunity(data: GraphData, communities: Map<string, number> | null): GraphData {
    // Changes the nodes in place. A node that the map doesn't hold gets undefined.
    if (communities) for (const node of data.nodes!) node.community = communities.get(node.nodeGuid);
    return data;
  }

  initPainter(data: GraphData): void {
    const painter = new this.PainterKlass({
      type: this.type,
      node: this.node,
      width: this.node.clientWidth,
      height: this.node.clientHeight,
      colorGenerator: this.createColorGenerator(),
      theme: this.theme,
      backgroundColor: this.type === GraphType.Bidi ? 0xffffff : null,
      fail: this.fail,
    });
    this.painter = painter;
    const behaviour = zoom<HTMLCanvasElement, unknown>()
      .scaleExtent(scaleExtent)
      // As long as the page hasn't heard of a new size, its middle is where it was.
      .extent(() => [[0, 0], this.size])
      .duration(250)
      .on('start', this.zoomStartHandler)
      .on('zoom', (event: ZoomEvent) => {
        // Recorded ahead of the limiter, so that the glide is reckoned from the moves that the
        // limiter holds back as well.
        if (this.isMobile && event.sourceEvent) this.inertia.record(event.transform);
        this.limitedZoomHandler(event);
      })
      .on('end', this.zoomEndHandler);
    this.zoomBehaviour = behaviour;
    const canvas = select(painter.view).call(behaviour);
    if (this.isMobile) painter.view.addEventListener('pointerdown', () => this.destoryTween());
    // A canvas takes no focus by itself, and without focus it would get no key presses.
    painter.view.tabIndex = 0;
    painter.view.ariaLabel = document.title;
    painter.view.addEventListener('keydown', event => {
      // Keys that pressKey() doesn't take keep their usual effect in the browser.
      if (!pressKey(event.key, painter, behaviour)) return;
      this.isMoved = true;
      event.preventDefault();
    });

    this.later(0, () => {
      this.followSize(canvas, behaviour);
      // Also runs when the opening movement is interrupted, which destroy() does too: the check of
      // the painter then stops it.
      const showAll = () => this.painter && behaviour.scaleTo(canvas, this.openingScale());
      // An early finger ends the movement, and would be left with the few notes in the middle.
      if (this.type === GraphType.MobileKnowledge)
        this.later(800, () =>
          behaviour.scaleTo(canvas.transition().duration(750).on('interrupt', showAll), this.openingScale()),
        );
      else showAll();
      this.later(500, () => {
        this.graphDispatch({ type: 'graphReadyChange', payload: { isGraphReady: true } });
        if (this.type === GraphType.Knowledge && data.isSetupKnowledgeGraph) notify('firstRenderFinish');
      });
    });
  }

  destroy(): void {
    this.layout.stop();
    this.ending.abort();
    this.inertia.stop();
    this.limitedZoomHandler.cancel();
    // Timers that were started from within other timers are in the same list, as later() collects
    // them too. Clearing one that has already run does nothing.
    for (const timer of this.timers) clearTimeout(timer);
    this.timers = [];
    // A callback that still arrives after this reports to nobody.
    this.graphDispatch = () => {};
    this.communities = null;
    const { painter } = this;
    // Cleared before the interrupt below, which can call showAll(): that must find no painter.
    this.painter = null;
    if (painter) select(painter.view).interrupt().on('.zoom', null);
    try {
      painter?.destroy();
    } catch (error) {
      trackError({ label: 'error_destroy_painter', segments: { error } });
      throw new Error('Render destroy error!', { cause: error });
    }
  }

  getPainter(): GraphPainter | null {
    return this.painter;
  }

  private openingScale(): number {
    if (isTwoWayLinkType(this.type)) return twoWayLinkScale;
    const { clientWidth, clientHeight } = this.node;
    const middle = { x: this.width / 2, y: this.height / 2 };
    return initialScale(this.workingData!.nodes!, middle, this.isMobile, clientWidth, clientHeight);
  }

  /**
   * What is in the middle of the view stays there when the phone is turned, and as much of the graph is on the
   * screen as at first, unless the user has chosen what to see.
   */
  private followSize(
    canvas: Selection<HTMLCanvasElement, unknown, null, undefined>,
    behaviour: ZoomBehavior<HTMLCanvasElement, unknown>,
  ): void {
    const keepCentre = () => {
      const { clientWidth, clientHeight } = this.node;
      const [width, height] = this.size;
      // A glide that ends here goes to its aim at once. The painter hears of one only now and then.
      canvas.interrupt();
      const { k } = zoomTransform(canvas.node()!);
      // Half the change in size, in graph units. From 800 to 600 wide at a scale of 2 this is −50
      // units or −100 pixels, which takes what was at 400 to the new middle at 300.
      behaviour.translateBy(canvas, (clientWidth - width) / 2 / k, (clientHeight - height) / 2 / k);
      this.size = [clientWidth, clientHeight];
    };
    const resized = () => {
      keepCentre();
      // scaleTo() holds the middle of the extent in place, and the extent is read from `size`, so
      // keepCentre() has to come first.
      if (!this.isMoved && !isFoldedAway(this.node)) behaviour.scaleTo(canvas, this.openingScale());
    };
    // The element may have changed its size while the layout was running. If it hasn't, this moves
    // nothing.
    keepCentre();
    window.addEventListener('resize', resized, { signal: this.ending.signal });
  }

  private later(delay: number, run: () => void): void {
    this.timers.push(setTimeout(run, delay));
  }

  /** Gives each community the next colour of the theme's list, and the same one ever after. */
  private createColorGenerator(): (community: number) => string {
    const order = new Map<number, number>();
    return community => {
      // Numbers follow the order of asking, not the community's own number. With ten colours, the
      // eleventh community gets the first colour again.
      if (!order.has(community)) order.set(community, order.size);
      // Read at every call, so that a community keeps its place in the list but takes the colour
      // of the theme selected now.
      const { areaColorSchemes } = this.theme;
      return areaColorSchemes[order.get(community)! % areaColorSchemes.length];
    };
  }
}
