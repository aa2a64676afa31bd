/*
 * Joins the graph's data, the view's position and the user's selection into one drawing. paint
 * sets up the stage once; after that update brings new data and settings, and zoom moves the view.
 * Both lead to tick, which chooses between areas and sprites, and from there to performanceBuffer,
 * which lends pooled sprites to the nodes on the screen and their links. A lent sprite is kept on
 * the data itself, as gfx or rect, so a drawn graph can serve only one painter at a time. Late
 * passes run on timers, which destroy has to stop.
 */
import { Container } from 'pixi.js';
import { debounce } from '../../common/timing/debounce';
import {
  EdgeType,
  type GraphEdge,
  type GraphType,
  type GraphViewSettings,
  hasEdgeType,
  isMobileType,
  isTwoWayLinkType,
} from '../base/graphTypes';
import { log } from '../base/log';
import { changeEdgeType, changeTitles } from '../data/changeGraph';
import { commonAction } from '../store/commonSlice';
import type { TitlesMap } from '../store/pageSlice';
import { CommunityLayer } from './CommunityLayer';
import type { DrawnEdge, DrawnGraph, DrawnNode } from './drawnGraph';
import { GraphSelection } from './GraphSelection';
import type { GraphSprite, PainterOptions, PainterState, Transform } from './PainterState';
import { ObjectPool } from './pool/ObjectPool';
import { SceneApplication } from './SceneApplication';
import { EdgeSprite, type EdgeSpriteArguments } from './sprites/EdgeSprite';
import { NodeSprite } from './sprites/NodeSprite';
import { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';
import type { GraphTheme } from './theme';

/** How much of a drawing a device can move at once. */
type RenderQuality = 'High' | 'Middle' | 'Low';
const highQualityBelow = 3000;
const middleQualityBelow = 10000;

/**
 * Both waits are 300 milliseconds, so a steady stream of calls cannot put the work off without
 * end.
 */
const throttled = (run: () => void) => debounce(run, 300, { leading: true, maxWait: 300 });

/**
 * Draws one laid-out graph. Full sprites stand only for what is on the screen; from afar the notes
 * are dots, grouped in areas. It draws when something changed, never by itself.
 */
export class GraphPainter implements PainterState {
  /**
   * Shared by all painters: the graph painted last sets it. 2999 nodes are High, 3000 are Middle
   * and 10000 are Low.
   */
  private static quality: RenderQuality = 'High';

  readonly type: GraphType;
  readonly isMobile: boolean;
  readonly element: HTMLElement;
  readonly app: SceneApplication;
  readonly theme: GraphTheme;
  readonly communities: CommunityLayer;
  readonly selection: GraphSelection;
  readonly edgeLayer = new Container();
  readonly nodeLayer = new Container();
  data: DrawnGraph | null;
  config: GraphViewSettings = {};
  transform: Transform | null = null;
  /** Set while a gesture moves the view. */
  isZooming = false;

  /**
   * What was drawn before the last update, kept so that sprites absent from the new data can be
   * hidden.
   */
  private prevData: DrawnGraph | null = null;
  /**
   * tick sets this and smallGraph; the passes that hand out sprites rely on them, so they hold the
   * state of the last tick.
   */
  private areaMode = false;
  private smallGraph = false;
  private readonly nodePool = new ObjectPool(NodeSprite, 'NodePool');
  private readonly edgePool = new ObjectPool(EdgeSprite, 'EdgePool');
  private readonly recommendEdgePool = new ObjectPool(RecommendEdgeSprite, 'IEdgePool');
  private readonly bufferPass = throttled(() => this.performanceBuffer());
  private readonly resized = throttled(() => this.resize());
  private settleTimer?: ReturnType<typeof setTimeout>;
  private forcedTimer?: ReturnType<typeof setTimeout>;
  private edgeTimer?: ReturnType<typeof setTimeout>;
  private isDestroyed = false;

  constructor(options: PainterOptions) {
    const { type, node, width, height, data = null, colorGenerator, theme, backgroundColor } = options;
    this.type = type;
    this.isMobile = isMobileType(type);
    this.element = node;
    this.data = data;
    this.theme = theme;
    this.app = new SceneApplication(
      {
        width,
        height,
        backgroundColor: backgroundColor ?? theme.backgroundColor,
      },
      options.fail,
    );
    // Both helpers receive a painter still under construction, so what they may read from it is
    // assigned above.
    this.communities = new CommunityLayer(this, colorGenerator);
    this.selection = new GraphSelection(this);
    window.addEventListener('resize', this.resized);
  }

  get view(): HTMLCanvasElement {
    return this.app.canvas;
  }

  get stage(): Container {
    return this.app.stage;
  }

  /**
   * Scales first, then shifts: with k = 2 and a left of 10, x = 50 lands at 110. Before the first
   * zoom places stay as they are.
   */
  toScreen({ x, y }: { x: number; y: number }): { x: number; y: number } {
    const { x: left, y: top, k } = this.transform ?? { x: 0, y: 0, k: 1 };
    return { x: x * k + left, y: y * k + top };
  }

  paint(data: DrawnGraph): void {
    this.data = data;
    const count = data.nodes.length;
    GraphPainter.quality = count < highQualityBelow ? 'High' : count < middleQualityBelow ? 'Middle' : 'Low';
    // The order is the stacking, from the links at the bottom to the lifted sprites, which lie
    // above the shade.
    this.stage.addChild(
      this.edgeLayer,
      this.communities.dotLayer,
      this.nodeLayer,
      this.communities.areaLayer,
      this.selection.shadeLayer,
      this.selection.highlightLayer,
    );
    this.element.appendChild(this.view);
    this.selection.initShadeLayer();
    this.selection.addEvent();
  }

  update(data: DrawnGraph, settings: GraphViewSettings): void {
    // Has to come before the new data is set, because hiddenFilteredElements compares the two.
    this.prevData = this.data;
    this.data = data;
    this.config = settings;
    this.hiddenFilteredElements();
    this.selection.nodeHovered = null;
    this.selection.clearSelection();
    this.updateNodes();
    // tick reads the number of communities, so they are counted anew before it runs.
    this.communities.initAreaLayer();
    this.tick();
  }

  /** Decides what shows at the current scale, and draws it. */
  tick(isPrompt = false): void {
    if (this.isDestroyed) return;
    // Until the first zoom the stage is at its full size.
    const scale = this.transform?.k ?? 1;
    // 199 nodes in 3 communities are small; 200 nodes, or 4 communities, are not.
    this.smallGraph = this.communities.communityCount < 4 && (this.data?.nodes.length ?? 0) < 200;
    // The links of one note are what its view is for: they show at any scale.
    this.areaMode = scale <= 0.5 && !this.config.keywords && !isTwoWayLinkType(this.type);
    // A small graph shows its nodes together with the areas; a larger one shows only dots and
    // areas from afar.
    const showsDetail = !this.areaMode || this.smallGraph;
    this.communities.areaLayer.visible = this.areaMode;
    this.edgeLayer.visible = showsDetail;
    this.nodeLayer.visible = showsDetail;
    if (showsDetail) {
      if (isPrompt) this.performanceBuffer();
      else this.bufferPass();
    }
    this.app.render();
  }

  /** Gives sprites to what came on the screen, and takes them from what left it. */
  performanceBuffer(): void {
    // Where the sprite layers are hidden, sprites stay as they are until detail shows again.
    if (this.isDestroyed || !this.data || (this.areaMode && !this.smallGraph)) return;
    // A waiting turn of the previous pass would give sprites to links from an outdated list.
    clearTimeout(this.edgeTimer);
    const { nodes, edges } = this.data;
    const onScreen = new Set<DrawnNode>();
    for (const node of nodes) {
      // What the user has chosen keeps its sprite wherever it goes.
      if (this.testInBuffer(node) || (node.gfx && this.selection.isChosen(node.gfx))) onScreen.add(node);
      else if (node.gfx) {
        this.nodePool.recycle(take(node.gfx));
        node.gfx = null;
      }
    }
    // Runs after the loop above has returned what left the screen, so that those sprites can be
    // used again here.
    for (const node of onScreen) node.gfx ??= this.showNode(node);

    const shown: DrawnEdge[] = [];
    for (const edge of edges) {
      const { source, target, rect } = edge;
      // One end on the screen is enough. In area mode links give up their sprites, even in a small
      // graph, except the one the user has chosen.
      const isShown = !this.areaMode && (onScreen.has(source) || onScreen.has(target));
      if (isShown || (rect && rect === this.selection.edgeClicked)) shown.push(edge);
      else if (rect) this.releaseEdge(edge);
    }
    // Sets the look of the nodes now; the call in the timer repeats it, because new links have no
    // sprites before then.
    this.selection.showStatus(onScreen, shown);
    // The nodes show first; their links follow in a turn of their own.
    this.edgeTimer = setTimeout(() => {
      for (const edge of shown) edge.rect ??= this.showEdgeSprite(edge);
      this.selection.showStatus(onScreen, shown);
      this.app.render();
    });
  }

  /** Whether the node's centre lies inside the element. */
  testInBuffer(node: DrawnNode): boolean {
    // The edges themselves are outside: a centre at x = 0 gets no sprite.
    const { x, y } = this.toScreen(node);
    return x > 0 && x < this.element.clientWidth && y > 0 && y < this.element.clientHeight;
  }

  /** The view moved; `internal` when it is only drawn again. */
  zoom(transform: Transform, internal = false): void {
    if (this.isDestroyed) return;
    clearTimeout(this.settleTimer);
    clearTimeout(this.forcedTimer);
    // Plans one more drawing in 200 milliseconds. That drawing comes back here as internal and
    // plans none, or it would repeat for ever.
    if (!internal) this.forceUpdate();
    const { x, y, k } = transform;
    const last = this.transform;
    const isUnchanged = last?.x === x && last.y === y && last.k === k;
    this.transform = { x, y, k };

    // Outside a gesture, sprites are sorted out once the view has rested for 50 milliseconds.
    // During one that work waits, and graphs of 3000 nodes or more also hide their links while the
    // view moves.
    if (!this.isZooming)
      this.settleTimer = setTimeout(() => {
        this.edgeLayer.visible = true;
        this.tick();
      }, 50);
    else if (!isUnchanged && GraphPainter.quality !== 'High') this.edgeLayer.visible = false;

    // Only the stage moves; nodes keep their own coordinates, so a move costs the same for any
    // number of them.
    this.stage.position.set(x, y);
    this.stage.scale.set(k);
    this.selection.resizeShadeLayer();
    this.app.render();
    // The store holds the selected node's place on the screen, which changes only if the view
    // really moved.
    if (!isUnchanged && this.selection.nodeClicked)
      globalStore.dispatch(
        commonAction('UPDATE_POSITIONINFO', this.toScreen(this.selection.nodeClicked.point)),
      );
  }

  /**
   * A negative delay means the usual 200 milliseconds, while 0 means as soon as possible. A new
   * call replaces the one that waits, and before the first zoom nothing is drawn.
   */
  forceUpdate(delay = -1): ReturnType<typeof setTimeout> {
    clearTimeout(this.forcedTimer);
    this.forcedTimer = setTimeout(
      () => {
        if (this.transform) this.zoom(this.transform, true);
      },
      delay < 0 ? 200 : delay,
    );
    return this.forcedTimer;
  }

  resize(): void {
    if (this.isDestroyed) return;
    this.app.resize(this.element.clientWidth, this.element.clientHeight);
    this.selection.resizeShadeLayer();
    // A turned phone shows places that had no sprites yet.
    this.tick();
  }

  /** An accepted recommendation becomes a link. Only the first record counts. */
  updateEdge([changed]: GraphEdge[]): void {
    const edge = this.data && changed && changeEdgeType(this.data.edges, changed);
    if (!edge) return;
    // The selection lets go of the sprite before it returns to its pool, or it would hold one that
    // may soon stand for another link.
    if (edge.rect && edge.rect === this.selection.edgeClicked) this.selection.clearSelection();
    if (edge.rect) this.releaseEdge(edge);
    // In area mode the link stays without a sprite until a later pass gives it one.
    if (!this.areaMode) edge.rect = this.showEdgeSprite(edge);
    this.app.render();
  }

  updateTitles(titles: TitlesMap | null): void {
    if (!this.data || !titles || Object.keys(titles).length === 0) return;
    // Nodes without a sprite have only their data changed, and show the new title when they next
    // get one.
    for (const node of changeTitles(this.data.nodes, titles)) node.gfx?.updateTitle(node.nodeTitle!);
    this.app.render();
  }

  clearHighlightLayerForGlobal(): void {
    this.selection.clearHighlightLayerForGlobal();
  }

  updateNodes(): void {
    if (this.config.isAuthorized) for (const node of this.data?.nodes ?? []) node.gfx?.showTag();
  }

  /** Shows the sprites of what the settings let through, and hides the others. */
  hiddenFilteredElements(): void {
    if (!this.prevData?.nodes.length || !this.data) return;
    // Hiding the old before showing the new leaves what is in both visible.
    for (const { gfx } of this.prevData.nodes) if (gfx) gfx.visible = false;
    for (const { gfx } of this.data.nodes) if (gfx) gfx.visible = true;
    for (const { rect } of this.prevData.edges) if (rect) rect.visible = false;
    // A link whose sprite has no length stays hidden.
    for (const { rect } of this.data.edges) if (rect) rect.visible = rect.length > 0;
  }

  removeEdge(): void {
    for (const edge of this.data?.edges ?? []) {
      // These sprites are destroyed and not returned to the pool; clearing rect lets the next pass
      // make others.
      edge.rect?.destroy();
      edge.rect = null;
    }
    this.edgeLayer.removeChildren();
  }

  /** Follows a change of the selected theme: everything else refers to the theme itself. */
  updateTheme(): void {
    this.app.setBackground(this.theme.backgroundColor);
    this.selection.shadeLayer.tint = this.theme.shadeLayerTint;
    // Areas, labels and dots are drawn with fixed colours, so they are built again.
    this.communities.initAreaLayer();
    this.app.render();
  }

  destroy(): void {
    // Set first, so that a late tick, zoom, resize or pass returns at once.
    this.isDestroyed = true;
    window.removeEventListener('resize', this.resized);
    this.resized.cancel();
    this.bufferPass.cancel();
    for (const timer of [this.settleTimer, this.forcedTimer, this.edgeTimer]) clearTimeout(timer);
    this.selection.removeEvent();
    // The data can outlive the painter. A reference left here would make the next painter take a
    // destroyed sprite for a usable one.
    for (const node of this.data?.nodes ?? []) node.gfx = null;
    for (const edge of this.data?.edges ?? []) edge.rect = null;
    this.data = null;
    this.prevData = null;
    try {
      this.app.destroy();
    } catch (error) {
      throw new Error('Painter destroy error!', { cause: error });
    }
    log.info('painter destroyed');
  }

  private showNode(node: DrawnNode) {
    const sprite = this.nodePool.get({
      guid: node.nodeGuid,
      internalUrl: node.nodeInternalUrl,
      alwaysHighlight: isTwoWayLinkType(this.type) && node.nodeGuid === this.data!.currentNodeGuid,
      title: node.nodeTitle,
      tags: node.tags,
      theme: this.theme,
    });
    // A sprite from the pool may have been hidden by a filter while it stood for another node.
    sprite.visible = true;
    sprite.point = node;
    if (!this.config.isAuthorized) sprite.hideTag();
    this.nodeLayer.addChild(sprite);
    return sprite;
  }

  private showEdgeSprite(edge: DrawnEdge) {
    const args: EdgeSpriteArguments = {
      source: edge.source,
      target: edge.target,
      edgeType: edge.edgeType,
      hasReverseLink: Boolean(edge.hasReverseLink),
      theme: this.theme,
    };
    const pool = hasEdgeType(edge, EdgeType.DashLine) ? this.recommendEdgePool : this.edgePool;
    return this.edgeLayer.addChild(pool.get(args));
  }

  private releaseEdge(edge: DrawnEdge): void {
    const sprite = take(edge.rect!);
    // The sprite's class decides, not the link's type: in updateEdge the type has already changed
    // while the old sprite is still in place.
    if (sprite instanceof EdgeSprite) this.edgePool.recycle(sprite);
    else this.recommendEdgePool.recycle(sprite);
    edge.rect = null;
  }
}

/** Takes a sprite off whichever layer it is on. */
function take<Sprite extends GraphSprite>(sprite: Sprite): Sprite {
  sprite.removeFromParent();
  return sprite;
}
