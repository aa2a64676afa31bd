import { Container, Sprite } from 'pixi.js';
import { type GraphType, type GraphViewSettings, isMobileType } from '../data/graphTypes';
import type { DrawnGraph } from './drawnGraph';
import { ObjectPool } from './pool/ObjectPool';
import { SceneApplication } from './SceneApplication';
import { EdgeSprite } from './sprites/EdgeSprite';
import { NodeSprite } from './sprites/NodeSprite';
import { RecommendEdgeSprite } from './sprites/RecommendEdgeSprite';
import type { GraphTheme } from './theme';

export interface PainterOptions {
  type: GraphType;
  /** The page element that receives the canvas. */
  node: HTMLElement;
  width: number;
  height: number;
  data?: DrawnGraph;
  /** A colour text for each community, always the same one. */
  colorGenerator: (community: number) => string;
  theme: GraphTheme;
  backgroundColor?: number | null;
}

export interface Transform {
  x: number;
  y: number;
  k: number;
}

export interface Community {
  nodes: string[];
  points: [number, number][];
  tags: string[];
}

export type GraphSprite = NodeSprite | EdgeSprite | RecommendEdgeSprite;

/** What every facet of the painting reads. */
export abstract class PainterState {
  readonly type: GraphType;
  readonly isMobile: boolean;
  readonly element: HTMLElement;
  readonly app: SceneApplication;
  protected readonly theme: GraphTheme;
  protected readonly colorGenerator: PainterOptions['colorGenerator'];
  data: DrawnGraph | null;
  prevData: DrawnGraph | null = null;
  config: GraphViewSettings = {};

  communities: Map<number, Community> | null = null;
  communityCount = 0;

  /** The layers, from the bottom up. */
  readonly edgeLayer = new Container();
  /** A cheap dot for every node, shown at any scale. */
  readonly dotLayer = new Container();
  readonly nodeLayer = new Container();
  readonly areaLayer = new Container();
  readonly shadeLayer: Sprite;
  readonly highlightLayer = new Container();

  edgeClicked: RecommendEdgeSprite | null = null;
  nodeClicked: NodeSprite | null = null;
  nodeHovered: NodeSprite | null = null;
  /** The last zoom transform. */
  transform: Transform | null = null;
  /** The sprites that stand above the shade. */
  highlighted: GraphSprite[] | null = null;

  /** Set while a gesture moves the view. */
  isZooming = false;
  areaMode = false;
  smallGraph = false;

  protected readonly nodePool = new ObjectPool(NodeSprite, 'NodePool');
  protected readonly edgePool = new ObjectPool(EdgeSprite, 'EdgePool');
  protected readonly recommendEdgePool = new ObjectPool(RecommendEdgeSprite, 'IEdgePool');

  constructor(options: PainterOptions) {
    const { type, node, width, height, data = null, colorGenerator, theme, backgroundColor } = options;
    this.type = type;
    this.isMobile = isMobileType(type);
    this.element = node;
    this.data = data;
    this.colorGenerator = colorGenerator;
    this.theme = theme;
    this.app = new SceneApplication({
      width,
      height,
      backgroundColor: backgroundColor ?? theme.backgroundColor,
    });
    this.shadeLayer = new Sprite(theme.textures.white10x10);
  }

  get view(): HTMLCanvasElement {
    return this.app.canvas;
  }

  get stage(): Container {
    return this.app.stage;
  }

  /** Where a place in the layout is on the screen. */
  protected toScreen({ x, y }: { x: number; y: number }): { x: number; y: number } {
    const { x: left, y: top, k } = this.transform ?? { x: 0, y: 0, k: 1 };
    return { x: x * k + left, y: y * k + top };
  }
}
