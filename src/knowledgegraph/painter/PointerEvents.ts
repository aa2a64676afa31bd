import { GraphEventBus } from './GraphEventBus';
import type { GraphSelection } from './GraphSelection';
import type { PainterState } from './PainterState';
import { NodeSprite } from './sprites/NodeSprite';
import { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';

interface Point {
  x: number;
  y: number;
}

/** A button of the selected link, a node or a link that can be selected, or what covers them. */
export type Hit =
  | { kind: 'leftBtn' | 'rightBtn' | 'edge'; elem: RecommendEdgeSprite }
  | { kind: 'node'; elem: NodeSprite }
  | { kind: 'lifted' }
  | { kind: 'shade' };

/** How far from a small thing a finger or a pointer still means it, in screen pixels. */
const reach = { touch: 18, mouse: 6 };
/** A pointer that moved further than this has dragged the view, not tapped it. */
const tapSlop = 8;

/** The stage point on the link's own axes: along it from the source, and across it. */
function alongEdge(edge: RecommendEdgeSprite, point: Point): Point {
  const cosine = Math.cos(edge.rotation);
  const sine = Math.sin(edge.rotation);
  const dx = point.x - edge.x;
  const dy = point.y - edge.y;
  return { x: dx * cosine + dy * sine, y: dy * cosine - dx * sine };
}

function isOnLine(edge: RecommendEdgeSprite, point: Point, slack: number): boolean {
  const { x, y } = alongEdge(edge, point);
  return x >= 0 && x <= edge.length && Math.abs(y) <= Math.max(10.5, slack);
}

/**
 * What lies at a point of the canvas. Of several nodes within reach it is the nearest; titles, tags
 * and existing links are no targets.
 */
export function hitTest(
  painter: PainterState,
  selection: GraphSelection,
  { x, y }: Point,
  isTouch: boolean,
): Hit | null {
  const { transform, nodeLayer, edgeLayer } = painter;
  const { edgeClicked, highlighted, shadeLayer } = selection;
  const { x: left, y: top, k } = transform ?? { x: 0, y: 0, k: 1 };
  const point = { x: (x - left) / k, y: (y - top) / k };
  const slack = reach[isTouch ? 'touch' : 'mouse'] / k;

  if (edgeClicked) {
    const at = alongEdge(edgeClicked, point);
    const extra = Math.max(slack - 8, 0);
    for (const kind of ['leftBtn', 'rightBtn'] as const) {
      const button = edgeClicked[kind];
      const from = button.left - (kind === 'leftBtn' ? extra : 0);
      const to = button.right + (kind === 'rightBtn' ? extra : 0);
      if (at.x >= from && at.x <= to && Math.abs(at.y) <= button.height / 2 + extra)
        return { kind, elem: edgeClicked };
    }
  }

  if (shadeLayer.visible) {
    const away = (sprite: Point) => Math.hypot(point.x - sprite.x, point.y - sprite.y);
    const [nearest] = (highlighted ?? [])
      .filter(sprite => sprite instanceof NodeSprite && away(sprite) <= sprite.node.width / 2)
      .sort((a, b) => away(a) - away(b));
    // Tapped once more, the selected note is selected anew, and the host hears of it again.
    if (nearest && nearest === selection.nodeClicked) return { kind: 'node', elem: selection.nodeClicked };
    const isLifted =
      nearest ||
      highlighted?.some(sprite => sprite instanceof RecommendEdgeSprite && isOnLine(sprite, point, 0));
    return { kind: isLifted ? 'lifted' : 'shade' };
  }

  if (nodeLayer.visible) {
    let nearest: NodeSprite | null = null;
    let distance = Number.POSITIVE_INFINITY;
    for (const sprite of nodeLayer.children) {
      if (!(sprite instanceof NodeSprite) || !sprite.visible) continue;
      const away = Math.hypot(point.x - sprite.x, point.y - sprite.y);
      if (away >= distance || away > Math.max(sprite.node.width / 2, slack)) continue;
      nearest = sprite;
      distance = away;
    }
    if (nearest) return { kind: 'node', elem: nearest };
  }

  if (edgeLayer.visible)
    for (const sprite of edgeLayer.children)
      if (sprite instanceof RecommendEdgeSprite && sprite.visible && isOnLine(sprite, point, slack))
        return { kind: 'edge', elem: sprite };
  return null;
}

/** The node whose dot is nearest to the middle of the canvas. */
export function nodeInTheMiddle({ transform, nodeLayer, view }: PainterState): NodeSprite | null {
  if (!nodeLayer.visible) return null;
  const { x, y, k } = transform ?? { x: 0, y: 0, k: 1 };
  const away = (sprite: NodeSprite) =>
    Math.hypot((view.clientWidth / 2 - x) / k - sprite.x, (view.clientHeight / 2 - y) / k - sprite.y);
  return nodeLayer.children
    .filter(sprite => sprite instanceof NodeSprite)
    .reduce<NodeSprite | null>((best, sprite) => (best && away(best) <= away(sprite) ? best : sprite), null);
}

/** Turns what the pointer does on the canvas into the graph's events. */
export class PointerEvents {
  private readonly ending = new AbortController();
  private press: { id: number; x: number; y: number } | null = null;
  private hovered: NodeSprite | RecommendEdgeSprite | null = null;

  constructor(
    private readonly painter: PainterState,
    private readonly selection: GraphSelection,
    private readonly shadeClicked: () => void,
  ) {
    const { view } = painter;
    const listen = (type: string, listener: (event: PointerEvent) => void) =>
      view.addEventListener(type, listener as EventListener, { signal: this.ending.signal });
    listen('pointerdown', event => {
      // A second finger makes a gesture of it.
      this.press = event.isPrimary ? { id: event.pointerId, x: event.clientX, y: event.clientY } : null;
    });
    listen('pointermove', event => {
      if (this.press && this.isFar(event)) this.press = null;
      if (event.pointerType === 'mouse' && event.buttons === 0) this.hover(this.hit(event));
    });
    listen('pointerup', event => {
      const isTap = this.press?.id === event.pointerId && event.button === 0 && !this.isFar(event);
      this.press = null;
      if (isTap && this.tap(this.hit(event))) event.stopPropagation();
    });
    listen('pointercancel', () => {
      this.press = null;
    });
    listen('pointerleave', () => this.hover(null));
  }

  destroy(): void {
    this.ending.abort();
  }

  private isFar({ clientX, clientY }: PointerEvent): boolean {
    return Math.hypot(clientX - this.press!.x, clientY - this.press!.y) > tapSlop;
  }

  private hit(event: PointerEvent): Hit | null {
    const { left, top } = this.painter.view.getBoundingClientRect();
    const point = { x: event.clientX - left, y: event.clientY - top };
    return hitTest(this.painter, this.selection, point, event.pointerType !== 'mouse');
  }

  private tap(hit: Hit | null): boolean {
    if (!hit || hit.kind === 'lifted') return false;
    if (hit.kind === 'shade') this.shadeClicked();
    else if (hit.kind === 'node')
      GraphEventBus.trigger('node.click', { guid: hit.elem.guid, elem: hit.elem });
    else if (hit.kind === 'leftBtn') hit.elem.leftBtnClickHandler();
    else if (hit.kind === 'rightBtn') hit.elem.rightBtnClickHandler();
    else GraphEventBus.trigger('edge.click', edgeEvent(hit.elem));
    return true;
  }

  private hover(hit: Hit | null): void {
    this.painter.view.style.cursor = hit && hit.kind !== 'lifted' && hit.kind !== 'shade' ? 'pointer' : '';
    const elem = hit?.kind === 'node' || hit?.kind === 'edge' ? hit.elem : null;
    if (elem === this.hovered) return;
    const left = this.hovered;
    this.hovered = elem;
    if (left) trigger('mouseout', left);
    if (elem) trigger('mouseover', elem);
  }
}

const edgeEvent = (elem: RecommendEdgeSprite) => ({ elem, source: elem.source, target: elem.target });

function trigger(what: 'mouseover' | 'mouseout', elem: NodeSprite | RecommendEdgeSprite): void {
  if (elem instanceof NodeSprite) GraphEventBus.trigger(`node.${what}`, { guid: elem.guid, elem });
  else GraphEventBus.trigger(`edge.${what}`, edgeEvent(elem));
}
