/*
 * Holds which node or link of the drawn graph is selected or hovered, and shows it through sprite
 * statuses and a shade that covers everything but the related sprites. Canvas input comes in
 * through `GraphEventBus`, and a tap on the shade through a callback. Selecting first clears the
 * former selection, so these handlers leave either a node or a link selected. Node changes are
 * drawn through the painter's `tick`; link changes set their statuses here and only ask for a
 * render. `addEvent` starts the listening and `removeEvent` must end it.
 */
import { Container, Sprite } from 'pixi.js';
import { analyticsNames, trackEvent, trackEventInInfo } from '../base/analytics';
import { GraphType, isTwoWayLinkType } from '../base/graphTypes';
import { log } from '../base/log';
import { notify } from '../base/notify';
import { isMacPlatform } from '../base/platform';
import { postToParent } from '../base/postToParent';
import { commonAction } from '../store/commonSlice';
import type { DrawnEdge, DrawnGraph, DrawnNode } from './drawnGraph';
import {
  type EdgeEvent,
  GraphEventBus,
  type GraphEventName,
  type GraphEvents,
  type NodeEvent,
} from './GraphEventBus';
import type { GraphSprite, PainterState } from './PainterState';
import { PointerEvents } from './PointerEvents';
import { NodeSprite } from './sprites/NodeSprite';
import type { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';

/**
 * Pairs each event name with its own payload, so a handler that takes the wrong event doesn't
 * compile.
 */
type Handlers = { [Name in GraphEventName]?: (event: GraphEvents[Name]) => void };

const { action, label } = analyticsNames;

/** What a tap, a click or the mouse selects, and what the host hears of it. */
export class GraphSelection {
  readonly shadeLayer: Sprite;
  readonly highlightLayer = new Container();
  edgeClicked: RecommendEdgeSprite | null = null;
  nodeClicked: NodeSprite | null = null;
  nodeHovered: NodeSprite | null = null;
  /** The sprites that stand above the shade. */
  highlighted: GraphSprite[] | null = null;

  private pointer: PointerEvents | null = null;
  /**
   * Kept as one object because `off` must get the very functions that `on` got.
   */
  private readonly busHandlers: Handlers = {
    'node.click': event => this.selectNode(event),
    'node.mouseover': event => this.hoverNode(event),
    'node.mouseout': event => this.leaveNode(event),
    'edge.click': event => this.selectEdge(event),
    'edge.mouseover': ({ elem }) => {
      // While something is selected, hovering a link must not change what is lit.
      if (!this.edgeClicked && !this.nodeClicked) this.showEdge(elem, 'highlight');
    },
    'edge.mouseout': ({ elem }) => {
      // The selected link keeps its 'active' status when the mouse leaves it.
      if (elem !== this.edgeClicked && !this.nodeClicked) this.showEdge(elem, 'general');
    },
    'leftBtn.click': event => this.createLink(event),
    'rightBtn.click': event => this.createLink(event),
  };

  constructor(private readonly painter: PainterState) {
    // A small white texture is enough: it is stretched to the canvas, and white takes on the tint
    // unchanged.
    this.shadeLayer = new Sprite(painter.theme.textures.white10x10);
  }

  /**
   * Pair each call with `removeEvent`: a second call would replace `pointer` while the first one's
   * canvas listeners still run.
   */
  addEvent(): void {
    this.pointer = new PointerEvents(this.painter, this, this.shadeClicked);
    for (const [name, handler] of Object.entries(this.busHandlers))
      GraphEventBus.on(name as GraphEventName, handler as () => void);
  }

  /**
   * Only the list of lifted sprites is dropped here; the sprites themselves stay in
   * `highlightLayer`.
   */
  removeEvent(): void {
    this.pointer?.destroy();
    this.pointer = null;
    this.highlighted = null;
    for (const [name, handler] of Object.entries(this.busHandlers))
      GraphEventBus.off(name as GraphEventName, handler as () => void);
  }

  initShadeLayer(): void {
    this.shadeLayer.visible = false;
    this.shadeLayer.tint = this.painter.theme.shadeLayerTint;
    this.shadeLayer.alpha = 0.7;
    this.resizeShadeLayer();
  }

  /** Fits the shade to what is visible of the stage. */
  resizeShadeLayer(): void {
    // A hidden shade is not kept up to date; `showShadeLayer` makes it visible first and then fits
    // it.
    if (!this.shadeLayer.visible) return;
    const { x, y, k } = this.painter.transform ?? { x: 0, y: 0, k: 1 };
    const { clientWidth, clientHeight } = this.painter.element;
    // Sizes are in stage units, so the zoom is divided out. With x 100, y 50, k 2 and an 800 by
    // 600 canvas, the shade is 400 by 300 at (-50, -25), which lands on the screen's (0, 0).
    this.shadeLayer.setSize(clientWidth / k, clientHeight / k);
    this.shadeLayer.position.set(-x / k, -y / k);
  }

  /** Dims the graph and lifts these sprites, and the edges' sprites, above the shade. */
  showShadeLayer(list: (GraphSprite | DrawnEdge | null | undefined)[] = []): () => void {
    // An edge is told from a sprite by its `sourceNodeGuid` and stands for its `rect`, which may
    // be missing.
    const sprites = list.map(entry => (entry && 'sourceNodeGuid' in entry ? entry.rect : entry));
    // Duplicates must go: a neighbour joined by two edges is listed twice, and the count would
    // then never equal `before.size`, so that each pass looked like a change.
    const lifted = [...new Set(sprites)].filter(sprite => !!sprite) as GraphSprite[];
    const before = new Set(this.highlighted);
    // Every pass over a selection comes by here: only what changes it may lead to another one.
    const isNews =
      !this.shadeLayer.visible || lifted.length !== before.size || lifted.some(sprite => !before.has(sprite));
    if (isNews) {
      // The order matters: clearing hides the shade and empties `highlighted`, so both are set
      // afterwards, and the resize needs a visible shade.
      this.clearHighlightLayer();
      this.shadeLayer.visible = true;
      this.resizeShadeLayer();
      this.highlighted = lifted;
      // `addChild` takes each sprite out of its former layer, so until it is put back it isn't
      // among that layer's children.
      if (lifted.length > 0) this.highlightLayer.addChild(...lifted);
    }
    return () => this.hideShadeLayer();
  }

  /**
   * Lifted sprites stay lifted. As the shade is hidden, the next `showShadeLayer` counts as a
   * change even with the same list.
   */
  hideShadeLayer(): void {
    this.shadeLayer.visible = false;
  }

  /** Puts the lifted sprites back into their layers. */
  clearHighlightLayer(): void {
    for (const sprite of this.highlighted ?? []) {
      // What has gone back to its pool meanwhile belongs to no layer.
      if (sprite.parent !== this.highlightLayer) continue;
      // Sprites return at the end of their layer's children, not at their former index.
      (sprite instanceof NodeSprite ? this.painter.nodeLayer : this.painter.edgeLayer).addChild(sprite);
    }
    this.highlighted = null;
    this.hideShadeLayer();
  }

  clearHighlightLayerForGlobal(): void {
    this.shadeClicked();
  }

  /**
   * Resets the link and both its ends. It doesn't move lifted sprites back, so `clearSelection`
   * and `createLink` call `clearHighlightLayer` first.
   */
  resetEdgeClicked(): void {
    const edge = this.edgeClicked;
    if (edge) {
      edge.status = 'general';
      for (const end of [edge.source.gfx, edge.target.gfx]) if (end) end.status = 'general';
      this.edgeClicked = null;
    }
    this.hideShadeLayer();
  }

  closeLinkPopover(): void {
    globalStore.dispatch(commonAction('UPDATE_IS_SHOW_POP', false));
  }

  /** The node's own sprite and its neighbours', and the edges between them. */
  connectedElements(
    sprite: NodeSprite,
    data: DrawnGraph | null,
  ): { gfxs: (NodeSprite | null | undefined)[]; edges: DrawnEdge[] } {
    // Edges among the neighbours are left out: for A with edges A-B, C-A and B-C, the result is
    // the sprites A, B, C and the edges A-B and C-A. Sprites can be missing, for neighbours that
    // aren't on the screen; without data only the node itself is returned.
    const gfxs: (NodeSprite | null | undefined)[] = [sprite];
    const edges: DrawnEdge[] = [];
    for (const edge of data?.edges ?? []) {
      const isSource = edge.sourceNodeGuid === sprite.guid;
      if (!isSource && edge.destinationNodeGuid !== sprite.guid) continue;
      edges.push(edge);
      gfxs.push((isSource ? edge.target : edge.source).gfx);
    }
    return { gfxs, edges };
  }

  /**
   * Of a selected link only the two ends count, not the link itself.
   */
  isChosen(sprite: GraphSprite): boolean {
    return (
      sprite === this.nodeClicked ||
      sprite === this.nodeHovered ||
      sprite === this.edgeClicked?.source.gfx ||
      sprite === this.edgeClicked?.target.gfx
    );
  }

  /** Lights up what belongs to the selected or hovered node, or to the selected link. */
  showStatus(nodes: Set<DrawnNode>, edges: DrawnEdge[]): void {
    // A selected node wins over a hovered one; the ends of a selected link are lit only when there
    // is neither.
    const chosen = this.nodeClicked ?? this.nodeHovered;
    const connected = chosen && this.connectedElements(chosen, this.painter.data);
    const litNodes = new Set(connected?.gfxs ?? [this.edgeClicked?.source.gfx, this.edgeClicked?.target.gfx]);
    const litEdges = new Set(connected?.edges);
    // A hovered node is among its own connected sprites, so it becomes 'highlight'; 'active' is
    // kept for the selected one.
    for (const { gfx } of nodes)
      if (gfx) gfx.status = gfx === this.nodeClicked ? 'active' : litNodes.has(gfx) ? 'highlight' : 'general';
    // The selected link is skipped, or it would lose the 'active' that `selectEdge` gave it.
    for (const edge of edges)
      if (edge.rect && edge.rect !== this.edgeClicked)
        edge.rect.status = litEdges.has(edge) ? 'highlight' : 'general';
    // Hovering lights up without dimming. For a selected link, `selectEdge` raises the shade
    // itself.
    if (this.nodeClicked && connected) this.showShadeLayer([...connected.edges, ...connected.gfxs]);
  }

  /**
   * Changes state only: the caller has to draw afterwards. `nodeHovered` is left as it is.
   */
  clearSelection(): void {
    if (this.nodeClicked) this.nodeClicked.status = 'general';
    this.nodeClicked = null;
    this.closeLinkPopover();
    this.clearHighlightLayer();
    this.resetEdgeClicked();
  }

  /**
   * An arrow function, since `PointerEvents` calls it without this object.
   */
  private readonly shadeClicked = (): void => {
    this.clearSelection();
    this.painter.tick(true);
  };

  /**
   * Selecting the same node again runs through all of this too, so the host gets its message anew.
   */
  private selectNode({ elem }: NodeEvent): void {
    this.clearSelection();
    this.nodeClicked = elem;
    elem.status = 'active';
    this.painter.tick(true);

    const { guid, internalUrl: href } = elem;
    const link = { href, type: 'internalLink' };
    if (this.painter.type === GraphType.Bidi)
      postToParent({ name: 'getLinkInfo', info: { ...link, graph: true } });
    else notify(this.painter.isMobile ? 'showLinkInfo' : 'getLinkInfo', link);

    const { dispatch } = globalStore;
    dispatch(commonAction('UPDATE_POSITIONINFO', this.painter.toScreen(elem.point)));
    dispatch(commonAction('UPDATE_NODE_INTERNAL_URL', href));
    dispatch(commonAction('UPDATE_CLICKED_NODE_GUID', guid));
    if (this.painter.type === GraphType.Bidi) dispatch(commonAction('UPDATE_IS_SHOW_MORE', true));

    const event = { label: label.showNoteInfo, noteId: guid };
    if (this.painter.type !== GraphType.Bidi) trackEvent({ ...event, action: action.graphView });
    else (isMacPlatform() ? trackEvent : trackEventInInfo)({ ...event, action: action.noteLinkGraph });
    log.info('node selected');
  }

  private hoverNode({ elem }: NodeEvent): void {
    // The selected node must stay 'active', and a selected link keeps hovering from lighting other
    // nodes.
    if (this.edgeClicked || elem === this.nodeClicked) return;
    elem.status = 'highlight';
    this.nodeHovered = elem;
    this.painter.tick();
  }

  private leaveNode({ elem }: NodeEvent): void {
    if (this.edgeClicked) return;
    if (elem !== this.nodeClicked) elem.status = 'general';
    this.nodeHovered = null;
    this.painter.tick();
  }

  private selectEdge({ elem, source, target }: EdgeEvent): void {
    this.clearSelection();
    this.edgeClicked = elem;
    elem.status = 'active';
    for (const end of [source.gfx, target.gfx]) if (end) end.status = 'highlight';
    this.showShadeLayer([elem, source.gfx, target.gfx]);
    // A render is enough here, as the statuses and the shade are already set.
    this.painter.app.render();
  }

  private showEdge(edge: EdgeEvent['elem'], status: 'highlight' | 'general'): void {
    edge.status = status;
    this.painter.app.render();
  }

  /** The user accepts a recommended link: the host makes it, and then sends the edge's new type. */
  private createLink({ source, target }: EdgeEvent): void {
    if (this.painter.type === GraphType.Knowledge)
      notify('addBiDirectionalLink', {
        sourceNodeGuid: source.nodeGuid,
        destinationNodeInnerUrl: target.nodeInternalUrl,
        destinationNodeTitle: target.nodeTitle,
      });
    else if (!isTwoWayLinkType(this.painter.type))
      notify('showAddBiDiLink', {
        sourceNodeGuid: source.nodeGuid,
        sourceNodeInnerUrl: source.nodeInternalUrl,
        sourceNodeTitle: source.nodeTitle,
        destinationNodeGuid: target.nodeGuid,
        destinationNodeInnerUrl: target.nodeInternalUrl,
        destinationNodeTitle: target.nodeTitle,
      });
    this.clearHighlightLayer();
    this.resetEdgeClicked();
    this.painter.app.render();
    trackEvent({ action: action.smartRecView, label: label.clickCreateLink, noteId: source.nodeGuid });
  }
}
